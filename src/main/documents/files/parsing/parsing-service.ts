/*
 * Answers requests for the text of a local file, read either in a worker thread or by the hosted
 * service, and replies in JSON. Each parse keeps an `AbortController` in `running` under its id,
 * through which a cancel request, a vanished page or the end of the service stops it. Failures
 * become results with `isSupported: false` instead of rejections.
 */
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { KNOWN_LOCAL_PARSER_ERROR_CODES, type LocalParseResult } from '../../../../shared/files/local-parser'
import { type LocalParseRequest, LocalParseRequestSchema } from '../../../../shared/files/requests'
import type { ShellWindow } from '../../../desktop/shell/shell'
import { checked } from '../../../door/door'
import type { Service, ServiceParts } from '../../../door/services'
import { ProgramSecrets } from '../program-secrets'
import { log } from './log'
import { ParserThreads } from './parser-threads'

/** Few files take this way. */
const loadHostedParser = () => import('./parse-with-hosted-service')

export function createParsingService({ store, userData }: ServiceParts): Service {
  const threads = new ParserThreads()
  const secrets = new ProgramSecrets(userData)
  const running = new Map<string, AbortController>()

  const endAll = () => {
    for (const stop of running.values()) stop.abort()
  }

  async function parse(
    { pageGone }: ShellWindow,
    { filePath, hosted }: LocalParseRequest,
    parseId: string,
  ): Promise<LocalParseResult> {
    const stop = new AbortController()
    running.set(parseId, stop)
    // The same function is passed each time, so one signal holds a single listener however many
    // files are parsed.
    pageGone.addEventListener('abort', endAll)
    try {
      await secrets.resolve(filePath) // A model may name any file.
      const text = hosted
        ? await (await loadHostedParser()).parseWithHostedService(filePath, hosted.mimeType, stop.signal)
        : await threads.parse(filePath, stop.signal)
      return { text, isSupported: true }
    } catch (error) {
      log.error(`parseFileLocally failed: "${filePath}"`, error)
      const code = error instanceof Error ? error.message : ''
      // With `hosted` the message goes out as it is. A local one must be in the known set;
      // otherwise `errorCode` is undefined and drops out of the JSON.
      const isKnown = hosted || KNOWN_LOCAL_PARSER_ERROR_CODES.has(code)
      return { isSupported: false, errorCode: isKnown ? code : undefined }
    } finally {
      // A cancel that comes later finds no entry and does nothing.
      running.delete(parseId)
    }
  }

  return {
    name: 'File parsing',
    answers: {
      parseFileLocally: checked(LocalParseRequestSchema, async (window, request) => {
        // A caller that sends no id can't cancel, since the random one is not in the reply.
        const { parseId = randomUUID(), storeAs } = request
        const result = await parse(window, request, parseId)
        // Failed or blank results are returned without being stored, and so without `isStored`.
        if (!storeAs || !result.isSupported || !result.text.trim()) return JSON.stringify(result)
        await store.blobs.setStoreBlob(storeAs, result.text)
        return JSON.stringify({ ...result, isStored: true })
      }),
      'parser:cancel-local-parse': checked(z.string(), (_, parseId) => running.get(parseId)?.abort()),
      parseUrl: checked(z.string(), () => JSON.stringify({ key: '', title: '' })),
    },
    stop: endAll,
  }
}
