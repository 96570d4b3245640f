import { homedir } from 'node:os'
import { join } from 'node:path'
import { askSystemDialog, powerShellText } from './system-dialog'

/** Shows the system's dialog for saving a file; null when nothing was chosen. It asks before it overwrites. */
export function chooseSavePath(title: string, name: string, signal?: AbortSignal): Promise<string | null> {
  return askSystemDialog(dialogs(title, name), signal)
}

function dialogs(title: string, name: string): [program: string, args: string[]][] {
  if (process.platform === 'darwin') {
    const script = 'POSIX path of (choose file name with prompt (item 1 of argv) default name (item 2 of argv))'
    return [['osascript', ['-e', 'on run argv', '-e', script, '-e', 'end run', title, name]]]
  }
  if (process.platform === 'win32') {
    const script = `
      Add-Type -AssemblyName System.Windows.Forms
      $dialog = New-Object System.Windows.Forms.SaveFileDialog
      $dialog.Title = ${powerShellText(title)}
      $dialog.FileName = ${powerShellText(name)}
      if ($dialog.ShowDialog() -eq "OK") { $dialog.FileName } else { exit 1 }`
    return [['powershell', ['-NoProfile', '-STA', '-Command', script]]]
  }
  const path = join(homedir(), name)
  return [
    ['zenity', ['--file-selection', '--save', '--confirm-overwrite', `--title=${title}`, `--filename=${path}`]],
    ['kdialog', ['--title', title, '--getsavefilename', path]],
  ]
}
