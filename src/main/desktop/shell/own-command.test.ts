/*
 * Switches starting at log-in on and off in a temporary configuration folder, and reads the
 * desktop entry that this writes.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { setOpenAtLogin } from './own-command'

const folder = mkdtempSync(join(tmpdir(), 'parlane-login-'))
const { argv, env } = process
/**
 * The arguments are copied, the variable is just read.
 */
const before = { argv: [...argv], config: env.XDG_CONFIG_HOME }

beforeEach(() => {
  env.XDG_CONFIG_HOME = folder
  // Has a percent sign, quotes and spaces to escape, and a link that must be dropped.
  process.argv = ['node', '/opt/100% "mine"/main.js', '--user-data-dir=/home/a b', 'parlane://mcp/install']
})
afterEach(() => {
  process.argv = before.argv
  env.XDG_CONFIG_HOME = before.config
  rmSync(folder, { recursive: true, force: true })
})

test.runIf(process.platform === 'linux')(
  'starts with the session as it was started now, but without its link',
  async () => {
    const file = join(folder, 'autostart', 'parlane.desktop')
    await setOpenAtLogin(true)
    const command = /^Exec=(.*)$/m.exec(readFileSync(file, 'utf8'))?.[1]
    expect(command).toMatch(/^"[^"]+node" /)
    // A quote gets one backslash for the command, which the entry format then doubles.
    expect(command).toContain(String.raw`"/opt/100%% \\"mine\\"/main.js" "--user-data-dir=/home/a b"`)
    expect(command).not.toContain('parlane://')
    await setOpenAtLogin(false)
    expect(existsSync(file)).toBe(false)
  },
)
