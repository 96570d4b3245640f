import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, describe, expect, test, vi } from 'vitest'
import { checkAvailability } from './confine'
import { isCredential } from './credentials'
import { runSandboxCommand } from './run-command'
import { Sandbox } from './sandbox'

const started = process.cwd()
process.chdir('/')
const base = realpathSync(mkdtempSync(join(tmpdir(), 'parlane-credentials-')))
afterAll(() => {
  process.chdir(started)
  rmSync(base, { recursive: true, maxRetries: 20 }) // the rooms of other tests look after its repository, too
})
for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()

/** What programs keep of people, most of it under names that the program has never heard of. */
const PRIVATE = [
  ...['.config/google-chrome-beta/Default/Cookies', '.librewolf/a/key4.db', '.zen/a/cookies.sqlite'],
  ...['.var/app/com.brave.Browser/config/Local State', '.var/app/org.signal.Signal/config/Signal/sql/db.sqlite'],
  ...['.cache/mozilla/firefox/a/cache2/entries/1', '.config/Code/User/globalStorage/state.vscdb', '.pip/pip.conf'],
  ...['.config/fish/fish_variables', '.config/environment.d/10-keys.conf', '.m2/settings.xml', '.config/pip/pip.conf'],
  ...['.gitconfig', '.config/git/config', '.terraformrc', '.local/share/com.vercel.cli/auth.json'],
  ...['.config/netlify/config.json', '.config/stripe/config.toml', '.config/filezilla/sitemanager.xml', '.electrum/a'],
  ...['.python_history', '.local/share/Trash/files/keys.txt', '.cargo/config.toml', '.gradle/gradle.properties'],
  ...['.brand-new-program', '.brand-new/token', '.local/share/brand-new/token', 'snap/firefox/common/.mozilla/a'],
  ...['Passwords.kdbx', 'Documents/Private/old.kdbx', 'Backup/Browser/logins.json', 'Coins/wallet.dat'],
  ...['dotfiles/netrc', 'dotfiles/ssh/id_tide', 'dotfiles/hosts.yml'],
]
const OPEN = [
  ...['notes.txt', 'Documents/tides.txt', 'dotfiles/readme', '.profile', '.nvm/versions/node/v20/bin/tide'],
  ...['.cargo/bin/tide', '.m2/repository/tide.jar', '.local/bin/tide', '.config/git/ignore', '.tide/bin/tide'],
  ...['.tide/lib/tide.so'],
]
const LINKS = { '.netrc': 'dotfiles/netrc', '.ssh': 'dotfiles/ssh', '.config/gh/hosts.yml': 'dotfiles/hosts.yml' }
const SYSTEM = { '.system': '/usr/share', 'Current tides': 'Documents' }

const home = join(base, 'home')
vi.stubEnv('HOME', home)
vi.stubEnv('PATH', `${home}/.tide/bin:${process.env.PATH}`)
for (const name of [...PRIVATE, ...OPEN]) {
  mkdirSync(dirname(join(home, name)), { recursive: true })
  writeFileSync(join(home, name), `# ${name}\n`)
}
mkdirSync(join(home, '.config/gh'))
for (const [name, target] of Object.entries({ ...LINKS, ...SYSTEM }))
  symlinkSync(target.startsWith('/') ? target : join(home, target), join(home, name))
afterAll(() => void vi.unstubAllEnvs())

test('what programs keep of people is closed to file tools, whatever its name; programs are open', async () => {
  const listClosed = async (names: string[], chosen?: string[]) => {
    const closed = await Promise.all(names.map(name => isCredential(join(home, name), chosen)))
    return names.filter((_, index) => closed[index])
  }
  const files = [...PRIVATE, ...OPEN]
  expect(await listClosed(files)).toEqual(PRIVATE)
  expect(await isCredential('/usr/share/dict')).toBe(false)

  const settings = ['.config/Code/User', '.config/gh/hosts.yml', '.terraformrc']
  expect(await listClosed(settings, [join(home, '.config')])).toEqual(settings.slice(1))
  expect(await listClosed(settings, [join(home, '.config/gh')])).toEqual(['.config/Code/User', '.terraformrc'])
  expect(await listClosed(['dotfiles/ssh', 'dotfiles/hosts.yml'], [join(home, 'dotfiles')])).toEqual(['dotfiles/ssh'])
})

const sandbox = new Sandbox(join(base, 'data'))
const { available } = await checkAvailability(sandbox.folders)

describe.runIf(available)('in its room', () => {
  const run = (command: string) => runSandboxCommand(sandbox, { command, shell: 'bash', sessionId: 'chat' })

  test('a command reads nothing of it either, and writes nothing that would be lost', async () => {
    sandbox.initSandboxWithTempDir('chat')
    const { stdout } = await run('find ~ -type f -exec cat {} + | LC_ALL=C sort')
    expect(stdout.trim().split('\n')).toEqual(OPEN.map(name => `# ${name}`).sort())
    expect((await run('cat ~/Current*/tides.txt')).stdout).toBe('# Documents/tides.txt\n')
    for (const place of ['.config/new', '.new', 'new', '.cargo/new'])
      expect((await run(`echo > ~/${place}`)).stderr, place).toMatch(/Read-only|No such file/)
  })

  test('git knows the user by name, and nothing that opens a door', async () => {
    const set = (file: string, ...words: string[]) => execFileSync('git', ['config', '-f', join(home, file), ...words])
    rmSync(join(home, '.gitconfig'))
    set('.gitconfig', 'user.name', 'Ann "the tide" \\ O’Hara')
    set('.gitconfig', 'http.extraheader', 'Authorization: tide')
    set('.gitconfig', 'url.https://ann:tide@example.com.insteadOf', 'https://example.com')
    set('.gitconfig', `includeIf.gitdir:${base}/office/.path`, '.office')
    set('.office', 'user.email', 'ann@office.example')
    const project = join(base, 'office/tides')
    mkdirSync(project, { recursive: true })
    execFileSync('git', ['init', '-q'], { cwd: project })
    sandbox.initSandboxWithTempDir('chat', [project])
    const { stdout } = await run(
      'git commit -q --allow-empty -m one && git log --format="%an %ae" && git config --global -l',
    )
    const name = 'Ann "the tide" \\ O’Hara'
    expect(stdout).toBe(`${name} ann@office.example\nuser.name=${name}\nuser.email=ann@office.example\n`)
  })
})
