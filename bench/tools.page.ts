// What the benchmark of the tools puts into the program's page.
import { LocalSandboxProvider } from '../src/renderer/agent/sandbox/sandbox-provider'
import { buildRunCommandTool } from '../src/renderer/agent/tools/command/run-command-tool'
import type { ToolCallContext } from '../src/renderer/agent/tools/tool-group'
import { buildViewImageToolSet } from '../src/renderer/agent/tools/view-image/view-image-tool'

const sessionId = 'bench'
const provider = new LocalSandboxProvider()
const { run_command } = buildRunCommandTool({
  sessionId,
  system: 'linux',
  provider,
  ensureSandbox: () => provider.init(sessionId),
  workingDirectories: [],
  approvalMode: 'smart',
  requestSmartApproval: () => Promise.reject(new Error('The command was to run in the room')),
}).tools
const { view_image } = buildViewImageToolSet({ sessionId, provider, toolResultImages: true }).tools

type Execute = (input: object, context: ToolCallContext) => Promise<Record<string, unknown>>
let calls = 0
const call = async (execute: unknown, input: object) => {
  const started = performance.now()
  const result = await (execute as Execute)(input, { toolCallId: `call-${++calls}` })
  return { result, time: performance.now() - started }
}

const benchTools = {
  runThroughTool: (command: string) => call(run_command?.execute, { command }),
  async runDirectly(command: string) {
    const started = performance.now()
    const result = await provider.runCommand({ command, shell: 'bash' })
    return { result, time: performance.now() - started }
  },
  viewImage: (path: string) => call(view_image?.execute, { file_path: path }),
}
Object.assign(globalThis, { benchTools })
export type BenchTools = typeof benchTools
