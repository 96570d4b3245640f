import { decodeText } from '../../documents/files/parsing/decode-text'

const MOST_BYTES = 64 * 1024
const LINE_FEED = 10

/** The end of what a program writes to its error output, which tells why it has ended. */
export class LastWords {
  private bytes: Buffer = Buffer.alloc(0)

  add(piece: Uint8Array | string): void {
    const all = Buffer.concat([this.bytes, Buffer.from(piece)])
    this.bytes = all.length > MOST_BYTES ? wholeLines(all.subarray(-MOST_BYTES)) : all
  }

  toString(): string {
    try {
      return decodeText(this.bytes).text
    } catch {
      return this.bytes.toString() // no text, but all that there is
    }
  }
}

/** The first one was cut, perhaps within a letter. */
const wholeLines = (bytes: Buffer) => bytes.subarray(bytes.indexOf(LINE_FEED) + 1)
