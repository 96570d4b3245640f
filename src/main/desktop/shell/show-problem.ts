/*
 * Shows an error through a program of the system, which outlives this one. The candidates for the
 * platform are tried in order until one starts; if none does, the call ends silently.
 */
import { spawn } from 'node:child_process'
import { powerShellText } from './system-dialog'

/** Tells on the screen why there is no window. The message stays when the program ends. */
export async function showProblem(text: string): Promise<void> {
  for (const [program, args] of messengers(text)) {
    const child = spawn(program, args, { detached: true, stdio: 'ignore' })
    child.unref()
    // Settles once the program has started, not when people close the message. A missing program
    // gives "error", which would be thrown if nobody listened.
    const isThere = await new Promise(resolve => {
      child.once('spawn', () => resolve(true)).once('error', () => resolve(false))
    })
    if (isThere) return
  }
}

function messengers(text: string): [program: string, args: string[]][] {
  if (process.platform === 'darwin') {
    // The text comes in as an argument, so quotes in it cannot end the script.
    const script = 'display alert "Parlane" message (item 1 of argv) as critical'
    return [['osascript', ['-e', 'on run argv', '-e', script, '-e', 'end run', text]]]
  }
  if (process.platform === 'win32') {
    const script = `(New-Object -ComObject WScript.Shell).Popup(${powerShellText(text)}, 0, "Parlane", 16)`
    return [['powershell', ['-NoProfile', '-WindowStyle', 'Hidden', '-Command', script]]]
  }
  return [
    ['zenity', ['--error', '--no-markup', '--title=Parlane', `--text=${text}`]],
    ['kdialog', ['--title', 'Parlane', '--error', text]],
    ['xmessage', ['-center', text]],
  ]
}
