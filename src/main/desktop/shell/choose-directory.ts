import { homedir } from 'node:os'
import { askSystemDialog, powerShellText } from './system-dialog'

/** Shows the system's folder chooser; null when nothing was chosen. */
export const chooseDirectory = (title: string): Promise<string | null> => askSystemDialog(choosers(title))

function choosers(title: string): [program: string, args: string[]][] {
  if (process.platform === 'darwin') {
    const script = 'POSIX path of (choose folder with prompt (item 1 of argv))'
    return [['osascript', ['-e', 'on run argv', '-e', script, '-e', 'end run', title]]]
  }
  if (process.platform === 'win32') {
    const script = `
      Add-Type -AssemblyName System.Windows.Forms
      $dialog = New-Object System.Windows.Forms.FolderBrowserDialog
      $dialog.Description = ${powerShellText(title)}
      if ($dialog.ShowDialog() -eq "OK") { $dialog.SelectedPath } else { exit 1 }`
    return [['powershell', ['-NoProfile', '-STA', '-Command', script]]]
  }
  return [
    // Without a place it shows the working folder of the main process.
    ['zenity', ['--file-selection', '--directory', `--title=${title}`, `--filename=${homedir()}/`]],
    ['kdialog', ['--title', title, '--getexistingdirectory', homedir()]],
  ]
}
