// The program's window: a browser window without its frame.
import { setMaxListeners } from 'node:events'
import { setTimeout } from 'node:timers/promises'
import type { EventName, Events } from '../../../shared/channels/channels'
import type { Edge, MenuEntry, MenuTarget, PageState, WindowMode } from '../../../shared/channels/frame-channels'
import type { Reply } from '../../../shared/channels/message'
import { Browser, hasDisplay } from './browser'
import { setBrowserProxy } from './browser-proxy'
import type { BrowserEvent, WindowBounds } from './devtools-pipe'
import { Emitter } from './emitter'
import { guardPage } from './guard-page'
import type { FramelessWindow } from './linux/frameless-window'
import { type PageServer, SECRET_COOKIE } from './page-server'
import type { Display, Rect, ShellOptions, ShellWindow, ShellWindowEvents, WindowOptions } from './shell'
import { type Drag, dragTo, isMoved, placeUnder } from './window-drag'

const DRAWN_WITHIN_MS = 3000
const FLUSH_WITHIN_MS = 2000
const CLOSE_WITHIN_MS = 2000
/** A browser whose page has closed may still have much to write. */
const END_WITHIN_MS = 8000

export interface WindowHost {
  options: ShellOptions
  /** Where the browser keeps what the page stores. */
  profile: string
  /** Bytes that must be free on the disk before the page gets what it has stored; 0 when it has it. */
  roomWanted: number
  server: PageServer
  /** Null where the system draws the frame. */
  takeFrameOff(pid: number, started: Promise<void>): Promise<FramelessWindow | null>
  openOutside(url: string): void
  themeReported(dark: boolean): void
}

export class ChromiumWindow extends Emitter<ShellWindowEvents> implements ShellWindow {
  /** When neither maximised nor in full screen. */
  bounds: Rect = { x: 0, y: 0, width: 0, height: 0 }
  mode: WindowMode = 'normal'
  focused = false
  visible = true
  working = false

  /** When its browser has ended too, which comes after "closed": only then can another one use the same profile. */
  readonly ended: Promise<void>
  private readonly browser: Browser
  private id = 0
  private readonly frameless: Promise<FramelessWindow | null>
  private native: FramelessWindow | null = null
  private displays: Display[] = []
  private minimum = { width: 0, height: 0 }
  private drag: Drag | null = null
  private page: { send(message: Reply): void; reported: boolean; gone: AbortController } | null = null
  private pageHasFlushed = () => {}
  private closing: Promise<void> | null = null
  /** We ourselves have the page go. */
  private mayGo = false
  private pageHasClosed = () => {}
  private readonly pageClosed = new Promise<void>(resolve => {
    this.pageHasClosed = resolve
  })
  private readonly menus = new Map<number, (choice: number) => void>()
  private lastMenu = 0

  /** The browser starts at once, as it takes longest. Its page waits until `open` has prepared the window. */
  constructor(private readonly host: WindowHost) {
    super()
    host.server.hold()
    this.browser = new Browser(host.options, host.profile, host.server.port)
    this.frameless = host.takeFrameOff(this.browser.pid, this.browser.started)
    this.frameless.catch(() => {}) // the browser has not started, which `open` tells
    this.browser.on('event', event => this.receive(event))
    void this.browser.ended.then(this.pageHasClosed)
    void this.pageClosed.then(() => this.gone())
    this.ended = this.end()
  }

  /** Fails when the browser ends before it has shown its page. */
  get started(): Promise<void> {
    return this.browser.started
  }

  async open(options: WindowOptions, proxy: string | null | undefined): Promise<void> {
    const { host, browser } = this
    await browser.started
    this.native = await this.frameless
    await Promise.all([
      this.takePlace(options),
      browser.send('Browser.setDownloadBehavior', { behavior: 'default', eventsEnabled: true }),
      // A window without the proxy is worth more than none.
      proxy !== undefined &&
        this.setProxy(proxy).catch(error => host.options.problem('Failed to set the proxy:', error)),
      guardPage(browser, {
        title: options.title,
        openOutside: host.openOutside,
        cookies: [
          { name: SECRET_COOKIE, value: host.server.secret, hidden: true },
          { name: 'frame', value: this.native ? 'custom' : 'native' },
          { name: 'debug', value: String(host.options.debug ?? false) },
          { name: 'room-wanted', value: String(host.roomWanted) },
        ],
      }),
    ])
    host.server.release()
    // Whatever keeps the page from drawing, people see that there is a window.
    void setTimeout(DRAWN_WITHIN_MS, null, { ref: false }).then(() => this.native?.reveal())
  }

  private receive(event: BrowserEvent): void {
    const { page } = this.browser
    if (event.method === 'Browser.downloadProgress') {
      if (event.params.state !== 'inProgress') this.send('window:file-saved', event.params.filePath ?? null)
    } else if (event.method === 'Page.lifecycleEvent' && event.params.frameId === page) {
      if (event.params.name === 'firstContentfulPaint') this.native?.reveal()
    } else if (event.method === 'Page.javascriptDialogOpening' && event.params.type === 'beforeunload') {
      this.answerBeforeUnload()
    } else if (event.method === 'Target.targetCrashed' && event.params.targetId === page) {
      this.emit('crashed', event.params.status, event.params.errorCode)
    } else if (event.method === 'Target.targetDestroyed' && event.params.targetId === page) {
      this.pageHasClosed()
    }
  }

  /** A page at work has the browser ask before it closes the window, as on Alt+F4. */
  private answerBeforeUnload(): void {
    if (this.host.options.remoteDebuggingPort) return // whoever steers the page from outside answers, and may reload it
    const accept = this.mayGo
    this.browser.sendToPage('Page.handleJavaScriptDialog', { accept }).catch(() => {}) // the page has gone
    if (!accept) this.leave()
  }

  private async takePlace({ minWidth, minHeight, place }: WindowOptions): Promise<void> {
    const { browser, native } = this
    const [{ windowId }, { screenInfos }] = await Promise.all([
      browser.send('Browser.getWindowForTarget', { targetId: browser.page }),
      browser.sendToPage('Emulation.getScreenInfos'),
    ])
    this.id = windowId
    this.displays = screenInfos.map(screen => ({
      id: screen.id,
      bounds: { x: screen.left, y: screen.top, width: screen.width, height: screen.height },
      workArea: { x: screen.availLeft, y: screen.availTop, width: screen.availWidth, height: screen.availHeight },
    }))
    this.minimum = { width: minWidth, height: minHeight }
    await native?.setMinimum(minWidth, minHeight)
    await this.refresh()
    const { mode, ...rect } = place(this.displays)
    const bounds = complete(rect, this.bounds)
    // The browser opens it maximised by itself when it was so at the end.
    if (mode === 'maximized' && this.mode === mode) this.bounds = bounds
    else {
      if (this.mode !== 'normal') await this.setMode('normal')
      await this.setBounds(bounds)
      if (mode !== 'normal') await this.setMode(mode)
    }
  }

  async setMode(mode: WindowMode): Promise<void> {
    if (this.native?.managed === false) return this.setModeUnmanaged(this.native, mode)
    // The browser goes between two special modes only by way of the normal one.
    const steps: WindowMode[] = this.mode === 'normal' || mode === 'normal' ? [mode] : ['normal', mode]
    for (const windowState of steps) {
      await this.browser.send('Browser.setWindowBounds', { windowId: this.id, bounds: { windowState } })
    }
    for (let tries = 0; tries < 40; tries++) {
      await this.refresh()
      if (this.mode === mode) return
      await setTimeout(25) // the window manager acts in its own time
    }
  }

  /** Without a window manager nobody minimises or maximises: place and visibility have to do. */
  private async setModeUnmanaged(native: FramelessWindow, mode: WindowMode): Promise<void> {
    if (mode === 'minimized') native.hide()
    else native.show()
    const whole = mode === 'maximized' || mode === 'fullscreen' ? this.displays[0]?.bounds : undefined
    await this.setBrowserBounds(whole ?? this.bounds)
    this.setKnownMode(mode)
  }

  async show(): Promise<void> {
    const { bounds, mode, visible } = this
    this.visible = true
    if (mode === 'minimized') await this.setMode('normal')
    this.native?.show()
    await this.browser.sendToPage('Page.bringToFront')
    this.send('frame:shown', true)
    if (!visible) await this.restore(bounds, mode)
  }

  /** While a window is hidden its manager forgets the mode, and the browser may lose its place when it comes back. */
  private async restore(bounds: Rect, mode: WindowMode): Promise<void> {
    for (let tries = 0; tries < 40 && !this.focused; tries++) await setTimeout(25) // until it is really there
    await this.setBounds(bounds)
    if (mode === 'maximized' || mode === 'fullscreen') await this.setMode(mode)
  }

  async hide(): Promise<void> {
    if (this.native) this.native.hide()
    else await this.setMode('minimized')
    this.visible = false
    this.setFocused(false)
    this.send('frame:shown', false)
  }

  close(): Promise<void> {
    this.closing ??= this.closeOnce()
    return this.closing
  }

  private async closeOnce(): Promise<void> {
    const { browser, pageClosed } = this
    await this.refresh().catch(() => {}) // the last known place is good enough
    if (this.page) {
      const flushed = new Promise<void>(resolve => {
        this.pageHasFlushed = resolve
      })
      this.send('window:closing')
      await within(FLUSH_WITHIN_MS, Promise.race([flushed, pageClosed]))
    }
    this.mayGo = true
    // This way the page also gets its "pagehide".
    browser.sendToPage('Page.close').catch(() => {})
    if (!(await within(CLOSE_WITHIN_MS, pageClosed))) browser.send('Browser.close').catch(() => {})
    if (!(await within(CLOSE_WITHIN_MS, pageClosed))) browser.kill()
    await this.ended
  }

  async reload(): Promise<void> {
    this.mayGo = true
    await this.browser.sendToPage('Page.reload')
  }

  async openDevTools(): Promise<void> {
    await this.browser.send('Target.openDevTools', { targetId: this.browser.page })
  }

  async edit(command: string): Promise<void> {
    await this.browser.sendToPage('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: [command] })
  }

  popup(entries: (MenuEntry | null)[], x: number, y: number): Promise<number> {
    const menu = ++this.lastMenu
    return new Promise(resolve => {
      this.menus.set(menu, resolve)
      this.send('frame:show-menu', menu, entries, x, y)
    })
  }

  send<Name extends EventName>(event: Name, ...payload: Events[Name]): void {
    this.page?.send({ event, payload })
  }

  setProxy(rules: string | null): Promise<void> {
    return setBrowserProxy(this.browser, this.host.options.userData, rules)
  }

  get pageGone(): AbortSignal {
    return this.page?.gone.signal ?? AbortSignal.abort()
  }

  // What the page tells of itself; the shell passes it on.

  connect(send: (message: Reply) => void): { closed(): void } {
    this.page?.gone.abort() // its connection may close a little later
    const page = { send, reported: false, gone: new AbortController() }
    setMaxListeners(0, page.gone.signal) // one for everything that runs
    this.page = page
    this.mayGo = false
    return {
      closed: () => {
        page.gone.abort()
        if (this.page !== page) return
        this.page = null
        this.closeMenus()
        this.setWorking(false)
      },
    }
  }

  async report(state: PageState): Promise<void> {
    this.host.themeReported(state.dark)
    if (this.page && !this.page.reported) {
      this.page.reported = true
      this.send('frame:mode', this.mode)
      this.emit('ready')
    }
    // Where hiding only minimises, people bring it back without the program.
    if (!this.native && state.focused) this.visible = true
    if (this.visible) this.setFocused(state.focused)
    await this.refresh()
  }

  async grab(edge: Edge | '', x: number, y: number): Promise<void> {
    await this.refresh()
    this.drag = { start: this.bounds, edge, pointer: { x, y } }
  }

  async dragTo(x: number, y: number): Promise<void> {
    if (!this.drag || this.mode === 'fullscreen') return
    if (this.mode === 'maximized') {
      if (!isMoved(this.drag, x, y)) return
      this.drag = { ...this.drag, start: placeUnder(this.drag.pointer, this.bounds, this.displays) }
      await this.setMode('normal')
    }
    await this.setBounds(dragTo(this.drag, x, y, this.minimum))
  }

  toggleMaximized(): Promise<void> {
    return this.setMode(this.mode === 'maximized' ? 'normal' : 'maximized')
  }

  showContextMenu(target: MenuTarget): void {
    this.emit('menu', target)
  }

  chooseInMenu(menu: number, choice: number): void {
    this.menus.get(menu)?.(choice)
    this.menus.delete(menu)
  }

  /** The page keeps the file under a number; only the browser knows its path. */
  async filePath(file: number): Promise<string> {
    const expression = `parlaneFile(${Number(file)})`
    const { result } = await this.browser.sendToPage('Runtime.evaluate', { expression })
    if (!result.objectId) return ''
    return (await this.browser.sendToPage('DOM.getFileInfo', { objectId: result.objectId })).path
  }

  setWorking(working: boolean): void {
    if (working === this.working) return
    this.working = working
    this.emit('working')
  }

  leave(): void {
    this.emit('left')
  }

  flushed(): void {
    this.pageHasFlushed()
  }

  /** On a display that enlarges everything by a quarter a pointer stands between pixels; the browser takes whole ones. */
  private async setBounds({ x, y, width, height }: Rect): Promise<void> {
    this.bounds = {
      x: Math.round(x),
      y: Math.round(y),
      width: Math.round(Math.max(width, this.minimum.width)),
      height: Math.round(Math.max(height, this.minimum.height)),
    }
    await this.setBrowserBounds(this.bounds)
  }

  private async setBrowserBounds({ x, y, width, height }: Rect): Promise<void> {
    const bounds: WindowBounds = { left: x, top: y, width, height }
    await this.browser.send('Browser.setWindowBounds', { windowId: this.id, bounds })
  }

  /** No event tells of a window that was moved or maximised, so it is asked whenever the page reports. */
  private async refresh(): Promise<void> {
    if (!this.visible) return // it keeps the place and mode that it had
    const { bounds } = await this.browser.send('Browser.getWindowBounds', { windowId: this.id })
    const mode = this.native?.managed === false ? this.mode : bounds.windowState
    if (mode === 'normal') this.bounds = { x: bounds.left, y: bounds.top, width: bounds.width, height: bounds.height }
    this.setKnownMode(mode)
  }

  private setKnownMode(mode: WindowMode): void {
    if (mode === this.mode) return
    this.mode = mode
    this.send('frame:mode', mode)
    this.emit('mode', mode)
  }

  private setFocused(focused: boolean): void {
    if (focused === this.focused) return
    this.focused = focused
    this.emit(focused ? 'focus' : 'blur')
  }

  private closeMenus(): void {
    for (const menu of this.menus.keys()) this.chooseInMenu(menu, -1)
  }

  private gone(): void {
    this.page = null
    this.native?.closed()
    this.closeMenus()
    this.visible = false
    this.setFocused(false)
    this.host.server.release()
    this.emit('closed')
  }

  /** The browser ends by itself some time after its window has closed; on macOS it has to be told. */
  private async end(): Promise<void> {
    const { browser, pageClosed } = this
    await pageClosed
    // On macOS and without a display a browser outlives its last page.
    if (process.platform === 'darwin' || !hasDisplay()) browser.send('Browser.close').catch(() => {})
    if (!(await within(END_WITHIN_MS, browser.ended))) browser.kill()
    await browser.ended
  }
}

/** False when the time is up first. */
function within(time: number, event: Promise<unknown>): Promise<boolean> {
  return Promise.race([event.then(() => true), setTimeout(time, false, { ref: false })])
}

function complete({ x, y, width, height }: Partial<Rect>, rest: Rect): Rect {
  return { x: x ?? rest.x, y: y ?? rest.y, width: width ?? rest.width, height: height ?? rest.height }
}
