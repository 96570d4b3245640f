import { LRUCache } from 'lru-cache'
import type { HighlightReply, HighlightRequest, HighlightTheme } from './highlight-worker'

export type { HighlightTheme }

/** Longer code stays plain: the page would stand still while it takes the markup in. */
const LONGEST_CODE = 60_000

/** A grammar can run away on a strange text. */
const LONGEST_WAIT_MILLISECONDS = 10_000

/** Markup by code, language and theme. It serves the rows of a list that are drawn again, too. */
const finished = new LRUCache<string, string>({ maxSize: 8_000_000, sizeCalculation: markup => markup.length + 1 })

interface Task {
  request: HighlightRequest
  done(reply: HighlightReply): void
}

const waiting: Task[] = []
let current: Task | undefined
let worker: Worker | undefined
let timer: ReturnType<typeof setTimeout> | undefined

/** What is known already, at once. */
export function getHighlighted(code: string, language: string, theme: HighlightTheme): string | undefined {
  return finished.get(`${theme} ${language} ${code}`)
}

/** Nothing for code that stays plain. */
export async function highlight(code: string, language: string, theme: HighlightTheme): Promise<string | undefined> {
  if (language === 'text' || code.length > LONGEST_CODE) return undefined
  const markup = getHighlighted(code, language, theme) ?? (await ask({ language, block: { code, theme } }))
  if (markup !== undefined) finished.set(`${theme} ${language} ${code}`, markup)
  return markup
}

/** Makes a language ready while its first code is still being written. */
export function loadLanguage(language: string): void {
  void ask({ language })
}

/** One task at a time, so that a time limit hits the right one. The latest goes first: it is what people look at. */
function ask(request: HighlightRequest): Promise<HighlightReply> {
  return new Promise(done => {
    waiting.push({ request, done })
    if (!current) startNext()
  })
}

function startNext(): void {
  current = waiting.pop()
  if (!current) return
  worker ??= startWorker()
  worker.postMessage(current.request)
  timer = setTimeout(giveUp, LONGEST_WAIT_MILLISECONDS)
}

function startWorker(): Worker {
  const started = new Worker(new URL('./highlight-worker.ts', import.meta.url), { type: 'module', name: 'highlight' })
  started.addEventListener('message', ({ data }: MessageEvent<HighlightReply>) => finish(data))
  started.addEventListener('error', giveUp)
  return started
}

function giveUp(): void {
  worker?.terminate()
  worker = undefined
  finish(undefined)
}

function finish(reply: HighlightReply): void {
  clearTimeout(timer)
  current?.done(reply)
  startNext()
}
