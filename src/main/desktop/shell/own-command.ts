// The program's own command line, for starting it again.
import { spawn } from 'node:child_process'
import { mkdir, rm, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { startFolder } from '../../environment/folders'

export function startAgain(): void {
  const [program = process.execPath, ...args] = ownCommand()
  spawn(program, args, { cwd: startFolder, detached: true, stdio: 'ignore' }).unref()
}

export async function setOpenAtLogin(on: boolean): Promise<void> {
  if (process.platform !== 'linux') throw new Error('Starting at log-in is not available on this system yet')
  const file = join(process.env.XDG_CONFIG_HOME ?? join(homedir(), '.config'), 'autostart', 'parlane.desktop')
  if (!on) return rm(file, { force: true })
  await mkdir(dirname(file), { recursive: true })
  const command = ownCommand().map(quote).join(' ')
  await writeFile(file, `[Desktop Entry]\nType=Application\nName=Parlane\nExec=${command}\n`)
}

/** A link that this start was given is not opened again. */
function ownCommand(): string[] {
  const args = process.argv.slice(1).filter(arg => !/^[a-z][a-z\d+.-]*:\/\//i.test(arg))
  return [process.execPath, ...process.execArgv, ...args]
}

/** As the desktop entry format wants it: backslashes count twice, a percent sign begins a field. */
function quote(part: string): string {
  return `"${part
    .replace(/["`$\\]/g, '\\$&')
    .replaceAll('\\', '\\\\')
    .replaceAll('%', '%%')}"`
}
