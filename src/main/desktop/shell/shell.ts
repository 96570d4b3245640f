// The whole of what the main process asks of the desktop. Nothing outside this folder knows what draws the window.
import type { ToggleKeyState } from '../../../shared/application/requests'
import type { ChannelName, EventName, Events, Handlers } from '../../../shared/channels/channels'
import type { MenuEntry, MenuTarget, WindowMode } from '../../../shared/channels/frame-channels'

export interface Shell {
  /** Without one the program runs, but nobody sees its window. */
  readonly hasDisplay: boolean
  readonly locale: string
  readonly darkMode: boolean
  openWindow(options: WindowOptions): Promise<ShellWindow>
  /** Answers a channel. One that is not in the contract can be neither answered nor asked. */
  handle<Name extends ChannelName>(name: Name, run: Handlers<ShellWindow>[Name]): void
  answers(name: ChannelName): boolean
  /** What workers of the page read by themselves, below `BLOBS`. */
  serveBlobs(read: (key: string) => Promise<Buffer | null>): void
  createTray(options: TrayOptions): Promise<Tray>
  /** Tells why the key doesn't reach the program, if it doesn't. */
  registerShortcut(accelerator: string, run: () => void): Promise<Exclude<ToggleKeyState, 'off'>>
  unregisterShortcuts(): void
  /** Null when nothing was chosen. */
  chooseDirectory(title: string): Promise<string | null>
  /** Where to save a file of this name; null when people decided against it. The signal closes the question. */
  chooseSavePath(title: string, name: string, signal?: AbortSignal): Promise<string | null>
  /** Opens a web or mail address with the system's default program, and refuses any other. */
  open(url: string): Promise<void>
  /** Shows a folder in the system's file manager. Only for folders of the program, never for one that a page names. */
  openFolder(path: string): Promise<void>
  /** With the system's program for such files. Never one that could run. */
  openFile(path: string): Promise<void>
  /** Opens nothing but the folder, with the file manager. */
  showInFolder(path: string): Promise<void>
  /** Proxy rules of the page. With null, as until the first call, the system's settings hold. */
  setProxy(rules: string | null): Promise<void>
  setOpenAtLogin(on: boolean): Promise<void>
  /** Closes the window and the tray; `again` then starts the program anew, which waits for the instance lock. */
  quit(again?: boolean): Promise<void>
  on<Name extends keyof ShellEvents>(event: Name, run: (...args: ShellEvents[Name]) => void): () => void
}

export interface ShellEvents {
  /** The X server has gone, as at log-out: no window can be shown any more. */
  displayLost: []
  /** A window that is opened anew has what the page had stored: the browser had thrown it away, or the disk was full. */
  storageBack: []
  theme: [dark: boolean]
  suspend: []
  resume: []
}

export interface ShellWindow {
  /** Place and size when neither maximised nor in full screen. */
  readonly bounds: Rect
  readonly mode: WindowMode
  readonly focused: boolean
  readonly visible: boolean
  /** The page is at work, such as on a reply: closed now, it would leave that half done. */
  readonly working: boolean
  /**
   * Fires when the present page has gone, be it loaded anew, crashed or closed. The next one has a signal of its own.
   * What runs for a page ends with it, as nobody else waits for it.
   */
  readonly pageGone: AbortSignal
  setMode(mode: WindowMode): Promise<void>
  /** Also restores and focuses it. */
  show(): Promise<void>
  hide(): Promise<void>
  /** Lets the page write what still waits, for two seconds at most. Done when another window could be opened. */
  close(): Promise<void>
  reload(): Promise<void>
  openDevTools(): Promise<void>
  /** Runs an editing command of the browser where the cursor is. */
  edit(command: 'copy' | 'cut' | 'paste' | 'pasteAndMatchStyle' | 'selectAll'): Promise<void>
  /** Shows a menu at a point of the page and gives the index of the chosen entry, or -1. */
  popup(entries: (MenuEntry | null)[], x: number, y: number): Promise<number>
  send<Name extends EventName>(event: Name, ...payload: Events[Name]): void
  on<Name extends keyof ShellWindowEvents>(event: Name, run: (...args: ShellWindowEvents[Name]) => void): () => void
}

export interface ShellWindowEvents {
  /** The page has loaded: what is sent from now on arrives. Comes again after each reload. */
  ready: []
  focus: []
  blur: []
  mode: [mode: WindowMode]
  working: []
  /** People want it closed, by its button, a key or their desktop. It stays until `close` is called. */
  left: []
  menu: [target: MenuTarget]
  crashed: [reason: string, exitCode: number]
  /** `bounds` and `mode` still hold the last state. */
  closed: []
}

export interface WindowOptions {
  /** Fixed; without it the page names the window. */
  title?: string
  minWidth: number
  minHeight: number
  place(displays: Display[]): Partial<Rect> & { mode: WindowMode }
}

export interface Rect {
  x: number
  y: number
  width: number
  height: number
}

export interface Display {
  id: string
  bounds: Rect
  /** The bounds without task bars and docks. */
  workArea: Rect
}

export interface TrayOptions {
  /** A PNG file. */
  icon: string
  tooltip: string
  menu: { label: string; key?: string; run(): void }[]
  doubleClick(): void
}

export interface Tray {
  /** Whether the desktop has a panel that shows icons, which may come and go. */
  isShown(): Promise<boolean>
  destroy(): void
}

export interface ShellOptions {
  /** Told of what went wrong where nobody waits for it. */
  problem(what: string, error: unknown): void
  userData: string
  /** Served to the page; holds index.html. */
  rendererDir: string
  /** Scripts that are made at start-up: path in the page's address → text. */
  scripts?: Record<string, string>
  /** Leaves the browser's keys for reloading and for its developer tools to the page's window. */
  debug?: boolean
  disableGpu?: boolean
  disableDevShmUsage?: boolean
  remoteDebuggingPort?: number
}
