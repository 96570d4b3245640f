import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

/**
 * A text within a script for PowerShell. Whatever follows the script as an argument is run as a part of it, and a model
 * may name its file "$(calc)".
 */
export const powerShellText = (text: string) =>
  `([Text.Encoding]::UTF8.GetString([Convert]::FromBase64String('${Buffer.from(text).toString('base64')}')))`

/**
 * Runs the first of these programs that there is. Each shows a dialog, prints the chosen path, and ends with code 1 when
 * nothing was chosen, which gives null.
 */
export async function askSystemDialog(programs: [program: string, args: string[]][]): Promise<string | null> {
  for (const [program, args] of programs) {
    try {
      const { stdout } = await promisify(execFile)(program, args)
      return stdout.replace(/\r?\n$/, '') || null
    } catch (error) {
      const code = error instanceof Error && 'code' in error ? error.code : undefined
      if (code === 1) return null
      if (code !== 'ENOENT') throw error
    }
  }
  throw new Error('The system has no dialog for files. On Debian: apt install zenity')
}
