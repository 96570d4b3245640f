// The system's temporary folder belongs to no chat, though every command may write there. So a script does the same for
// the file tools, confined like those commands.
import { editText } from '../../../../shared/files/edit-text'
import type { TextEdit } from '../../../../shared/files/tool-requests'
import { createTurns } from '../../../../shared/turns'
import { platform } from '../../../platform/desktop/platform'
import type { SandboxProvider } from '../../sandbox/sandbox-provider'

const TIME_LIMIT_MS = 10_000

export const writeTemporaryFile = (provider: SandboxProvider, filePath: string, content: string) =>
  run(
    provider,
    filePath,
    `fs.mkdirSync(require('node:path').dirname(filePath), { recursive: true })
  fs.writeFileSync(filePath, ${JSON.stringify(content)})`,
  )

export const editTemporaryFile = (provider: SandboxProvider, filePath: string, edits: readonly TextEdit[]) =>
  run(
    provider,
    filePath,
    `fs.writeFileSync(filePath, (${editText})(fs.readFileSync(filePath, 'utf8'), ${JSON.stringify(edits)}))`,
  )

const changeInTurn = createTurns()

const run = (provider: SandboxProvider, filePath: string, work: string) =>
  changeInTurn(filePath, () => runNow(provider, filePath, work))

async function runNow(provider: SandboxProvider, filePath: string, work: string) {
  const code = `const fs = require('node:fs')
const filePath = ${JSON.stringify(filePath)}
try {
  ${work}
} catch (error) {
  process.stderr.write(error.message)
  process.exitCode = 1
}`
  const { exitCode, stderr, stdout, errorCode } = await provider.exec({
    code,
    language: 'node',
    timeout: TIME_LIMIT_MS,
  })
  if (exitCode !== 0) return { success: false as const, error: stderr || stdout || `Exit code ${exitCode}`, errorCode }
  // In folders that are closed to it a script writes into nothing, and takes that for a success.
  return platform.fsRead({ filePath, limit: 1, sessionId: provider.sessionId })
}
