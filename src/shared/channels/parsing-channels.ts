import { channel } from './channel'

/** The texts of files. */
export const parsingChannels = {
  /** Takes a record with `filePath` as JSON text, and gives a `LocalParseResult` as JSON text. */
  parseFileLocally: channel<(json: string) => string>(),
  /** Ends the parse of that `parseId`, which then fails. One that has ended already is no fault. */
  'parser:cancel-local-parse': channel<(parseId: string) => void>(),
  /** Web pages are not read: the answer is a record with an empty `key` and `title` as JSON text. */
  parseUrl: channel<(url: string) => string>(),
}
