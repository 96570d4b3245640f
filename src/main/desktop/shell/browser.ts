// One browser process that shows one page as an application window, steered over a private pipe.
import { type ChildProcess, spawn } from 'node:child_process'
import { Readable, Writable } from 'node:stream'
import { setPreferences } from './browser-preferences'
import { type BrowserEvent, type Commands, DevToolsPipe } from './devtools-pipe'
import { Emitter } from './emitter'
import { findBrowser } from './find-browser'
import { HOST, ORIGIN } from './page-server'
import { findTemporaryFolder } from './previous-browser'
import type { ShellOptions } from './shell'

export const hasX11 = () => process.platform === 'linux' && Boolean(process.env.DISPLAY)
export const hasDisplay = () => process.platform !== 'linux' || hasX11() || Boolean(process.env.WAYLAND_DISPLAY)

export class Browser extends Emitter<{ event: [event: BrowserEvent] }> {
  readonly pid: number
  /** The page's id; its main frame has the same. */
  page = ''
  /** Fails when the browser ends before it has shown its page. */
  readonly started: Promise<void>
  readonly ended: Promise<void>
  private readonly child: ChildProcess
  private readonly pipe: DevToolsPipe
  private session = ''

  constructor(options: ShellOptions, profile: string, port: number) {
    super()
    try {
      setPreferences(profile)
    } catch (error) {
      options.problem('The browser keeps its own preferences:', error)
    }
    this.child = spawn(findBrowser(), browserArguments(options, profile, port), {
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
      env: { ...process.env, TMPDIR: findTemporaryFolder() },
      // Ctrl+C in a terminal goes to all of its programs: this one must live until its page has been closed.
      detached: process.platform !== 'win32',
    })
    this.pid = this.child.pid ?? 0
    let complaints = ''
    this.child.stderr?.on('data', data => {
      complaints = (complaints + data).slice(-2000)
    })
    this.ended = new Promise(resolve => {
      this.child.once('exit', () => resolve()).once('error', () => resolve())
    })

    const [, , , output, input] = this.child.stdio
    if (!(output instanceof Writable && input instanceof Readable)) throw new Error('The browser has no pipe')
    let attached = () => {}
    this.pipe = new DevToolsPipe(output, input, event => {
      if (event.method === 'Target.attachedToTarget' && !this.page && event.params.targetInfo.type === 'page') {
        this.page = event.params.targetInfo.targetId
        this.session = event.params.sessionId
        return attached()
      }
      this.emit('event', event)
    })
    this.started = new Promise((resolve, reject) => {
      attached = resolve
      const folder = options.userData
      this.ended.then(() =>
        reject(new Error(`The browser has ended. Does another program use ${folder}?\n${complaints}`)),
      )
    })
    this.started.catch(() => {}) // told to whoever waits for it
    this.attachToPages().catch(() => {}) // it has ended, as `started` tells
  }

  /** Asks the browser as a whole. */
  send<Name extends keyof Commands>(
    name: Name,
    params?: Parameters<Commands[Name]>[0],
    session?: string,
  ): Promise<ReturnType<Commands[Name]>> {
    return this.pipe.send(name, params, session)
  }

  /** Asks its page. */
  sendToPage<Name extends keyof Commands>(
    name: Name,
    params?: Parameters<Commands[Name]>[0],
  ): Promise<ReturnType<Commands[Name]>> {
    return this.pipe.send(name, params, this.session)
  }

  kill(): void {
    this.child.kill('SIGKILL')
  }

  private async attachToPages(): Promise<void> {
    const filter = [{ type: 'page' }]
    await this.send('Target.setDiscoverTargets', { discover: true, filter })
    await this.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter })
  }
}

function browserArguments(options: ShellOptions, profile: string, port: number): string[] {
  const root = process.platform === 'linux' && process.getuid?.() === 0
  return [
    `--app=${ORIGIN}/`,
    `--user-data-dir=${profile}`,
    '--remote-debugging-pipe',
    // One address for ever, whatever port the server got: what the page stores belongs to its origin. Cookies know no
    // ports, so behind every other port of that name there is nobody who could get ours.
    `--host-resolver-rules=MAP ${HOST}:80 127.0.0.1:${port}, MAP ${HOST} ~NOTFOUND`,
    '--test-type', // hides the warning about the line above
    '--enable-unsafe-extension-debugging', // lets the pipe, and only the pipe, load the proxy helper
    '--class=Parlane',
    '--no-first-run',
    '--no-default-browser-check',
    '--password-store=basic',
    '--use-mock-keychain',
    '--disable-sync',
    '--disable-background-networking',
    '--disable-component-update',
    // The browser would keep a process ready for a second page, which never comes; and its maker hears of nothing,
    // neither of fields that people fill in, nor of each start. Scripts that it reads in the background it would compile
    // anew each time, and never use the compiled code that it has kept.
    '--disable-features=Translate,GlobalMediaControls,SpareRendererForSitePerProcess,AutofillServerCommunication,OptimizationHints,NetworkTimeServiceQuerying,BackgroundResourceFetch',
    '--gaia-url=http://127.0.0.1:9',
    '--component-updater=url-source=http://127.0.0.1:9/',
    // One process less to start. On Linux the one for the network has no sandbox that would be lost.
    ...(process.platform === 'linux' ? ['--enable-features=NetworkServiceInProcess2'] : []),
    // Replies stream on while the window is hidden.
    '--disable-background-timer-throttling',
    '--disable-backgrounding-occluded-windows',
    '--disable-renderer-backgrounding',
    ...(hasX11() ? ['--ozone-platform=x11'] : []),
    ...(hasDisplay() ? [] : ['--headless=new']),
    ...(root ? ['--no-sandbox'] : []),
    ...(options.disableGpu ? ['--disable-gpu'] : []),
    ...(options.disableDevShmUsage ? ['--disable-dev-shm-usage'] : []),
    ...(options.remoteDebuggingPort ? [`--remote-debugging-port=${options.remoteDebuggingPort}`] : []),
  ]
}
