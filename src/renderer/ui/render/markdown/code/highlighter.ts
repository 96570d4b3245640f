import { keepResults } from '../keep-results'
import { TaskWorker } from '../task-worker'
import type { HighlightReply, HighlightRequest, HighlightTheme } from './highlight-worker'

export type { HighlightTheme }

/** Longer code stays plain: the page would stand still while it takes the markup in. */
const LONGEST_CODE = 60_000

export interface Code {
  code: string
  language: string
  theme: HighlightTheme
}

const worker = new TaskWorker<HighlightRequest, HighlightReply>(
  () => new Worker(new URL('./highlight-worker.ts', import.meta.url), { type: 'module', name: 'highlight' }),
)

/** The lines of code as markup, or nothing for code that stays plain. */
export const highlighter = keepResults<Code, string>(
  ({ code, language, theme }) => `${theme} ${language} ${code}`,
  async ({ code, language, theme }) =>
    language === 'text' || code.length > LONGEST_CODE ? undefined : worker.ask({ language, block: { code, theme } }),
)

/** Makes a language ready while its first code is still being written. */
export function loadLanguage(language: string): void {
  void worker.ask({ language })
}
