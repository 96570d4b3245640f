// Runs a script that a skill of the user brings along. Whoever asks has asked the user before.
import { existsSync, realpathSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { pick } from 'es-toolkit'
import type { ScriptRunResult, SkillScript } from '../../shared/skills/skills'
import { runProgram } from '../commands/run-program'
import { getLogger } from '../logging/logger'
import { isInside } from '../sandbox/write-grants'

const SCRIPT_TIMEOUT_MS = 30_000
const MAX_OUTPUT_BYTES = 1024 * 1024
const log = getLogger('skills:scripts')

/** Whatever goes wrong is told in the answer. */
export async function executeScript(
  root: string,
  { skillName, scriptName, args = [] }: SkillScript,
  signal?: AbortSignal,
): Promise<ScriptRunResult> {
  try {
    const skill = join(root, skillName)
    const script = findScript(root, skillName, scriptName)
    const result = await runProgram({
      command: [script, ...args],
      folder: dirname(script),
      environment: { ...pick(process.env, ['PATH', 'HOME', 'LANG', 'TERM']), SKILL_DIR: skill },
      timeout: SCRIPT_TIMEOUT_MS,
      signal,
      keep: MAX_OUTPUT_BYTES,
    })
    const [stdout, stderr] = [result.stdout.beginning.toString(), result.stderr.beginning.toString()]
    if (result.ended === 'by itself')
      return { success: result.exitCode === 0, stdout, stderr, exitCode: result.exitCode }
    return { success: false, stdout, stderr: stderr || 'Script timed out (30s)', exitCode: null }
  } catch (error) {
    log.error(`The script ${scriptName} of ${skillName} could not run:`, error)
    return {
      success: false,
      stdout: '',
      stderr: error instanceof Error ? error.message : String(error),
      exitCode: null,
    }
  }
}

/** Where it really lies. */
function findScript(root: string, skillName: string, scriptName: string): string {
  if (!skillName || !scriptName) throw new Error('Skill name and script name are required')
  const leadsAway = (name: string) => /\.\.|[\\/]/.test(name)
  if (leadsAway(skillName)) throw new Error('Invalid skill name: path traversal not allowed')
  if (leadsAway(scriptName)) throw new Error('Invalid script name: path traversal not allowed')
  const path = join(root, skillName, 'scripts', scriptName)
  if (!existsSync(path)) throw new Error(`Script not found: ${scriptName}`)
  const script = realpathSync(path)
  if (!isInside(realpathSync(root), script)) throw new Error('Script path escapes skills directory')
  return script
}
