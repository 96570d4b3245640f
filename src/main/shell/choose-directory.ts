import { execFile } from 'node:child_process'
import { homedir } from 'node:os'
import { promisify } from 'node:util'

/** Shows the system's folder chooser; null when nothing was chosen. */
export async function chooseDirectory(title: string): Promise<string | null> {
  for (const [program, args] of choosers(title)) {
    try {
      const { stdout } = await promisify(execFile)(program, args)
      return stdout.replace(/\r?\n$/, '') || null
    } catch (error) {
      const code = error instanceof Error && 'code' in error ? error.code : undefined
      if (code === 1) return null
      if (code !== 'ENOENT') throw error
    }
  }
  throw new Error('There is no folder chooser. On Debian: apt install zenity')
}

/** Programs that print the chosen folder and end with code 1 when there is none. */
function choosers(title: string): [program: string, args: string[]][] {
  if (process.platform === 'darwin') {
    const script = 'POSIX path of (choose folder with prompt (item 1 of argv))'
    return [['osascript', ['-e', 'on run argv', '-e', script, '-e', 'end run', title]]]
  }
  if (process.platform === 'win32') {
    const script = `& {
      Add-Type -AssemblyName System.Windows.Forms
      $dialog = New-Object System.Windows.Forms.FolderBrowserDialog
      $dialog.Description = $args[0]
      if ($dialog.ShowDialog() -eq "OK") { $dialog.SelectedPath } else { exit 1 }
    }`
    return [['powershell', ['-NoProfile', '-STA', '-Command', script, title]]]
  }
  return [
    ['zenity', ['--file-selection', '--directory', `--title=${title}`]],
    ['kdialog', ['--title', title, '--getexistingdirectory', homedir()]],
  ]
}
