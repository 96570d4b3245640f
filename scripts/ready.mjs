// Makes this machine ready and runs one of the program's commands. Uses nothing that must be installed first.
// When everything is in place this costs a few milliseconds.
import { spawn, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { findChromium, findProgram } from './chromium.mjs'
import { dropNodeThatFails, findNode, nodeAdvice, withoutFoldersOfNpm } from './node.mjs'

const root = fileURLToPath(new URL('..', import.meta.url))
process.chdir(root)

const [command = 'start', ...rest] = process.argv.slice(2)
const names = ['start', 'test', 'check', 'dev', 'try', 'bench', 'soak']
if (!names.includes(command)) fail(`There is no command "${command}". Known: ${names.join(', ')}.`)

if (Number.parseInt(process.versions.node, 10) < 20)
  fail(`Parlane needs Node.js 20 or newer; this is ${process.version}.`)

installPrograms(command) // first: without a browser nobody waits for the packages in vain
installPackages()
const node = findNode()
if (!node) fail(nodeAdvice)
if (node !== process.execPath) runAgain(node)
else {
  process.env.PATH = withoutFoldersOfNpm(process.env.PATH ?? '')
  const { commands } = await import('./commands.mjs')
  await commands[command](rest)
}

/** From the second time on npm finds our Node by itself, and nothing stands between it and the program. */
function runAgain(node) {
  const child = spawn(node, process.argv.slice(1), { stdio: 'inherit' })
  // A terminal sends Ctrl+C to both, and other signals only reach this one.
  process.on('SIGINT', () => {})
  for (const signal of ['SIGTERM', 'SIGHUP']) process.on(signal, () => child.kill(signal))
  child.once('exit', code => process.exit(code ?? 1))
}

/** Installs the npm packages when the lock file is not the one that they came from. */
function installPackages() {
  const stamp = 'node_modules/.parlane-packages'
  const wanted = createHash('sha256').update(readFileSync('package-lock.json')).digest('hex')
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === wanted) return
  console.log('Installing the npm packages …')
  // On Windows npm is a script, which only a shell starts.
  const shell = process.platform === 'win32'
  // Packages want the Node that they bring: what npm says of the installed one would only mislead.
  const args = [existsSync('node_modules') ? 'install' : 'ci', '--no-progress', '--loglevel=error']
  const { status } = spawnSync('npm', args, { stdio: 'inherit', shell })
  if (status !== 0) fail('The npm packages could not be installed. Is the network there? Run the command again.')
  dropNodeThatFails()
  writeFileSync(stamp, wanted)
}

/** Installs missing system programs where that is allowed, or says which command does it. */
function installPrograms(command) {
  if (command === 'check') return
  const needed = []
  if (!findChromium()) needed.push('chromium')
  if (process.platform === 'linux') {
    const extra = { zenity: 'zenity', bwrap: 'bubblewrap' }
    if (command === 'test') {
      Object.assign(extra, {
        Xvfb: 'xvfb',
        openbox: 'openbox',
        wmctrl: 'wmctrl',
        xdotool: 'xdotool',
        import: 'imagemagick',
        'dbus-daemon': 'dbus-daemon',
        ps: 'procps',
      })
    }
    for (const [program, debianPackage] of Object.entries(extra)) if (!findProgram(program)) needed.push(debianPackage)
  }
  const debian = findProgram('apt-get')
  // Tests and benchmarks do not wait for them: they read neither Chinese nor emoji.
  const isLookedAt = ['start', 'dev', 'try'].includes(command)
  if (debian && isLookedAt) {
    if (!hasFont('zh')) needed.push('fonts-noto-cjk', 'fontconfig')
    if (!hasFont('und-zsye')) needed.push('fonts-noto-color-emoji')
  }
  if (!needed.length) return

  if (debian && process.getuid?.() === 0) {
    console.log(`Installing ${needed.join(', ')} with apt-get …`)
    const options = { stdio: 'inherit', env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } }
    // What the program can do without holds up nobody who is offline.
    const patience = findChromium() ? ['-o', 'Acquire::Retries=0', '-o', 'Acquire::http::Timeout=10'] : []
    spawnSync('apt-get', ['update', '-qq', ...patience], options)
    spawnSync('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...patience, ...needed], options)
    if (findChromium()) return
  }
  const advice = debian
    ? `sudo apt-get install ${needed.join(' ')}`
    : 'install Chromium, Google Chrome or Microsoft Edge, or name one in PARLANE_BROWSER'
  if (!findChromium()) fail(`Parlane draws its window with an installed browser. Please type: ${advice}`)
  console.log(`For everything to work, type: ${advice}`)
}

/** Without these the first page and the first chats have boxes in place of some words and signs, whatever their language. */
function hasFont(language) {
  return Boolean(spawnSync('fc-list', [`:lang=${language}`, 'family'], { encoding: 'utf8' }).stdout)
}

function fail(message) {
  console.error(message)
  process.exit(1)
}
