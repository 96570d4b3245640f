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
export async function askSystemDialog(programs: Programs, signal?: AbortSignal): Promise<string | null> {
  return (await runSystemDialog(programs, signal)) || null
}

/** False also where nobody can be asked. */
export async function askQuestion(text: string, { yes, no }: { yes: string; no: string }): Promise<boolean> {
  const script = `display dialog (item 1 of argv) buttons {"${no}", "${yes}"} cancel button "${no}" with icon caution`
  const labels = ['--title=Parlane', `--ok-label=${yes}`, `--cancel-label=${no}`]
  const programs: Programs =
    process.platform === 'darwin'
      ? [['osascript', ['-e', 'on run argv', '-e', script, '-e', 'end run', text]]]
      : [
          ['zenity', ['--question', '--no-markup', '--default-cancel', '--width=420', ...labels, `--text=${text}`]],
          ['kdialog', ['--title', 'Parlane', '--yes-label', yes, '--no-label', no, '--warningyesno', text]],
          ['xmessage', ['-center', '-buttons', `${no}:1,${yes}:0`, text]],
        ]
  return (await runSystemDialog(programs).catch(() => null)) !== null
}

type Programs = [program: string, args: string[]][]

async function runSystemDialog(programs: Programs, signal?: AbortSignal): Promise<string | null> {
  for (const [program, args] of programs) {
    try {
      const { stdout } = await promisify(execFile)(program, args, { signal })
      return stdout.replace(/\r?\n$/, '')
    } catch (error) {
      const code = error instanceof Error && 'code' in error ? error.code : undefined
      if (code === 1) return null
      if (code !== 'ENOENT') throw error
    }
  }
  throw new Error('The system has no dialog for files. On Debian: apt install zenity')
}
