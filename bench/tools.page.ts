// What the benchmark of the tools puts into the program's page.
import { LocalSandboxProvider } from '../src/renderer/agent/sandbox/sandbox-provider'
import { buildRunCommandTool } from '../src/renderer/agent/tools/command/run-command-tool'
import type { ToolCallContext } from '../src/renderer/agent/tools/tool-group'

const sessionId = 'bench'
/**
 * One provider serves both ways of running a command, so the difference between them is what the
 * tool adds.
 */
const provider = new LocalSandboxProvider()
const { run_command } = buildRunCommandTool({
  sessionId,
  system: 'linux',
  provider,
  ensureSandbox: () => provider.init(sessionId),
  workingDirectories: [],
  approvalMode: 'smart',
  // A command that asked for approval would meet this rejection at once, instead of waiting for an
  // answer that nobody gives.
  requestSmartApproval: () => Promise.reject(new Error('The command was to run in the room')),
}).tools

let calls = 0
/**
 * Hands back the result with the time, so that the caller can check the exit code before it counts
 * the run.
 */
const measure = async (run: () => Promise<unknown>) => {
  const started = performance.now()
  const result = (await run()) as { exitCode?: number }
  return { result, time: performance.now() - started }
}

const benchTools = {
  runThroughTool: (command: string) => {
    // Every call gets an id of its own: `call-1`, `call-2` and so on.
    const context: ToolCallContext = { toolCallId: `call-${++calls}` }
    return measure(async () => run_command?.execute?.({ command }, context as never))
  },
  runDirectly: (command: string) => measure(() => provider.runCommand({ command, shell: 'bash' })),
}
Object.assign(globalThis, { benchTools })
export type BenchTools = typeof benchTools
