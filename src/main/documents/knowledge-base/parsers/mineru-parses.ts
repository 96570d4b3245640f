/*
 * Runs MinerU parses that can be stopped from outside, and answers failures with a result object.
 * `parse` puts a task with its own abort controller into `running`, checks the file, then hands
 * the controller's signal to the parser; `cancel` and `stop` go through the same set to abort.
 * Blank input is refused before a task is registered, so it leaves nothing to clear up.
 */
import type { MineruParseRequest, MineruParseResult, Outcome } from '../../../../shared/knowledge-base/requests'
import { reportFailure } from '../report-failure'
import { MineruParser, testMineruConnection } from './mineru-parser'

/** Files of chats that MinerU reads. */
export class MineruParses {
  /**
   * Holds task objects and not paths: two parses of the same file keep separate controllers.
   */
  private readonly running = new Set<{ filePath: string; stop: AbortController }>()

  /** `checkFile` fails for what the page must not have. */
  constructor(private readonly checkFile: (path: string) => Promise<unknown>) {}

  async test(apiToken: string): Promise<Outcome> {
    if (!apiToken.trim()) return { success: false, error: 'API token is required' }
    return testMineruConnection(apiToken.trim())
  }

  async parse({ filePath, filename, mimeType, apiToken }: MineruParseRequest): Promise<MineruParseResult> {
    if (!filePath.trim()) return { success: false, error: 'File path is required' }
    if (!apiToken.trim()) return { success: false, error: 'API token is required' }
    const task = { filePath, stop: new AbortController() }
    const { signal } = task.stop
    this.running.add(task)
    try {
      await this.checkFile(filePath)
      const content = await new MineruParser(apiToken.trim()).parse(filePath, { filename }, signal)
      return { success: true, content }
    } catch (error) {
      // Asks the signal, since an abort may surface as any kind of error. A cancelled parse is not
      // reported as a failure.
      if (signal.aborted) return { success: false, cancelled: true, error: 'Operation cancelled' }
      reportFailure('knowledge-base-ipc', 'parse_file_with_mineru', error, { filename, mimeType })
      return { success: false, error: error instanceof Error ? error.message : String(error) }
    } finally {
      // Removes this very task, so another parse of the same path can still be cancelled.
      this.running.delete(task)
    }
  }

  /** Ends all parses of that file. */
  cancel(filePath: string): void {
    for (const task of this.running) if (task.filePath === filePath) task.stop.abort()
  }

  stop(): void {
    for (const { stop } of this.running) stop.abort()
  }
}
