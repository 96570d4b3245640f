// An MCP server that runs as a program beside this one: a JSON message a line on its input and output.
import { once } from 'node:events'
import { setTimeout as wait } from 'node:timers/promises'
import type { McpTransportEvents } from '../../../shared/channels/mcp-channels'
import { getErrorMessage } from '../../../shared/errors/error-status'
import type { MCPStdioTransportConfig } from '../../../shared/settings/settings'
import { type ProcessTree, startProcessTree } from '../../commands/end-process-tree'
import { getLoginShellEnvironment } from '../../commands/login-shell'
import { getLogger } from '../../logging/logger'
import { LastWords } from './last-words'
import { MessageLines } from './message-lines'

/** One answer is one message, however large the picture in it. */
const LONGEST_MESSAGE = 64 * 1024 * 1024
/** A server ends when its input does. One that doesn't is told to, and then killed. */
const TIME_TO_END = 500
const TIME_AFTER_SIGNAL = 1000
/** The exit code that tells of a missing program. */
const NOT_FOUND = 127

const logger = getLogger('mcp:stdio-transport')

export type TellPage = <Name extends keyof McpTransportEvents>(
  event: Name,
  ...payload: McpTransportEvents[Name]
) => void

export class StdioTransport {
  private tree: ProcessTree | undefined
  private ended: Promise<void> | undefined
  private isClosing = false
  private readonly lastWords = new LastWords()

  constructor(
    private readonly server: MCPStdioTransportConfig,
    private readonly tell: TellPage,
  ) {}

  async start(): Promise<void> {
    if (this.tree) throw new Error('The server has been started already')
    const env = await enhanceEnv(this.server.env)
    if (this.isClosing) throw new Error('The server was switched off before it had started')
    const tree = startProcessTree([this.server.command, ...this.server.args], { env, grace: TIME_AFTER_SIGNAL })
    this.tree = tree
    this.ended = this.followToEnd(tree)
    await once(tree.root, 'spawn')
    const lines = new MessageLines(LONGEST_MESSAGE)
    tree.root.stdout.on('data', piece => this.read(lines, piece))
    tree.root.stderr.on('data', piece => this.lastWords.add(piece))
    tree.root.stdin.on('error', () => {}) // who sends something is told, and the end comes by itself
  }

  async send(message: object): Promise<void> {
    const stdin = this.tree?.root.stdin
    if (!stdin) throw new Error('The server has not been started')
    await new Promise<void>((resolve, reject) => {
      stdin.write(`${JSON.stringify(message)}\n`, error => (error ? reject(error) : resolve()))
    })
  }

  /** Done when the server and all that it had started have ended. */
  async close(): Promise<void> {
    this.isClosing = true
    this.tree?.root.stdin?.end()
    const timer = setTimeout(() => void this.tree?.end(), TIME_TO_END)
    await this.ended
    clearTimeout(timer)
  }

  private read(lines: MessageLines, piece: Buffer): void {
    if (this.isClosing) return
    try {
      const messages = lines.read(piece)
      if (messages.length) this.tell('onmessage', ...messages)
    } catch (error) {
      logger.error('onerror', error)
      this.tell('onerror', getErrorMessage(error))
      void this.close()
    }
  }

  private async followToEnd(tree: ProcessTree): Promise<void> {
    const closed = once(tree.root, 'close').catch(() => {}) // what went wrong is told by "exit"
    try {
      const [code] = await once(tree.root, 'exit')
      if (code === NOT_FOUND) this.lastWords.add(`spawn ${this.server.command} ENOENT\n`)
    } catch (error) {
      this.lastWords.add(String(error))
    }
    // A wrapper such as npx may have left the server itself behind.
    await tree.end()
    // The last messages are on their way, unless some program that has hidden itself holds the output open.
    await Promise.race([closed, wait(TIME_TO_END)])
    this.tell('onclose', `${this.lastWords}`)
  }
}

/** What the user's tools need, under what the settings name for this server. */
export async function enhanceEnv(configured?: Record<string, string>): Promise<NodeJS.ProcessEnv> {
  const variables = await getLoginShellEnvironment().catch(error => {
    logger.error('The login shell tells nothing:', error)
    return process.env
  })
  return { ...variables, ...configured }
}
