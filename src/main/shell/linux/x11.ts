// What the browser cannot do for its window on an X display: take the frame off, hide the window, hear global keys.
import x11 from 'x11'

export interface X11Window {
  /** False without a window manager, where nobody maximises or minimises a window. */
  managed: boolean
  show(): void
  hide(): void
}

export interface X11Display {
  /** Finds the window of a process and takes its frame off. */
  adopt(pid: number, minWidth: number, minHeight: number): Promise<X11Window | null>
  /** Fails when another program has the key. */
  grabKey(accelerator: string, run: () => void): Promise<void>
  releaseKeys(): void
  close(): void
}

export async function connectX11(): Promise<X11Display> {
  const { client, screen } = await ask<Parameters<Parameters<typeof x11.createClient>[0]>[1]>(done =>
    x11.createClient(done),
  )
  const root = screen[0]?.root ?? 0
  client.on('error', () => {}) // the window that it was about has just gone

  const atom = (name: string) => ask<number>(done => client.InternAtom(false, name, done))
  async function numbers(window: number, name: string): Promise<number[]> {
    const property = await atom(name)
    const { data } = await ask<{ data: Buffer }>(done => client.GetProperty(0, window, property, 0, 0, 4096, done))
    return Array.from({ length: data.length / 4 }, (_, index) => data.readUInt32LE(index * 4))
  }
  async function setNumbers(window: number, name: string, type: string, values: number[]): Promise<void> {
    client.ChangeProperty(0, window, await atom(name), await atom(type), 32, values)
  }

  async function findWindow(pid: number, managed: boolean): Promise<number | null> {
    const windows = managed
      ? await numbers(root, '_NET_CLIENT_LIST')
      : (await ask<{ children: number[] }>(done => client.QueryTree(root, done))).children
    for (const window of windows) {
      const [owner] = await numbers(window, '_NET_WM_PID').catch(() => []) // it may have closed meanwhile
      if (owner === pid) return window
    }
    return null
  }

  const firstKey = client.display.min_keycode
  const keyboard = await ask<number[][]>(done =>
    client.GetKeyboardMapping(firstKey, client.display.max_keycode - firstKey + 1, done),
  )
  const grabbed = new Map<string, () => void>()
  client.on('event', event => {
    if (event.name !== 'KeyPress') return
    const modifiers = (event.buttons ?? 0) & ALL_MODIFIERS & ~(CAPS_LOCK | NUM_LOCK)
    grabbed.get(`${event.keycode} ${modifiers}`)?.()
  })

  return {
    async adopt(pid, minWidth, minHeight) {
      const managed = (await numbers(root, '_NET_SUPPORTING_WM_CHECK')).length > 0
      let window = await findWindow(pid, managed)
      for (let tries = 0; !window && tries < 200; tries++) {
        await new Promise(resolve => setTimeout(resolve, 10))
        window = await findWindow(pid, managed)
      }
      if (!window) return null
      const found = window
      await setNumbers(found, '_MOTIF_WM_HINTS', '_MOTIF_WM_HINTS', NO_FRAME)
      const hints = await numbers(found, 'WM_NORMAL_HINTS')
      if (hints.length === 18) {
        const [flags = 0] = hints
        const limited = [flags | HAS_MIN_SIZE, ...hints.slice(1, 5), minWidth, minHeight, ...hints.slice(7)]
        await setNumbers(found, 'WM_NORMAL_HINTS', 'WM_SIZE_HINTS', limited)
      }
      const activate = await atom('_NET_ACTIVE_WINDOW')
      return {
        managed,
        hide: () => client.UnmapWindow(found),
        show() {
          client.MapWindow(found)
          if (managed) client.SendClientMessage(root, found, activate, 32, [ASKED_BY_USER, 0, 0, 0, 0])
          else client.SetInputFocus(found, REVERT_TO_PARENT)
        },
      }
    },
    async grabKey(accelerator, run) {
      const { symbol, modifiers } = parseAccelerator(accelerator)
      const index = keyboard.findIndex(([plain]) => plain === symbol)
      if (index < 0) throw new Error(`This keyboard has no key for ${accelerator}`)
      const key = firstKey + index
      // The locks count as modifiers, so each of their states is a key of its own.
      for (const locks of [0, CAPS_LOCK, NUM_LOCK, CAPS_LOCK | NUM_LOCK]) {
        await ask<void>(done => client.GrabKey(root, 0, modifiers | locks, key, ASYNC, ASYNC, done))
      }
      grabbed.set(`${key} ${modifiers}`, run)
    },
    releaseKeys() {
      client.UngrabKey(root, ANY_KEY, ANY_MODIFIER)
      grabbed.clear()
    },
    close: () => client.terminate(),
  }
}

const SHIFT = 1
const CAPS_LOCK = 2
const CONTROL = 4
const ALT = 8
const NUM_LOCK = 16
const SUPER = 64
const ALL_MODIFIERS = 0xff
const ANY_MODIFIER = 0x8000
const ANY_KEY = 0
const ASYNC = 1
const REVERT_TO_PARENT = 2
const ASKED_BY_USER = 2
const NO_FRAME = [2, 0, 0, 0, 0]
const HAS_MIN_SIZE = 16

const MODIFIERS: Record<string, number> = {
  alt: ALT,
  command: SUPER,
  commandorcontrol: CONTROL,
  control: CONTROL,
  ctrl: CONTROL,
  meta: SUPER,
  option: ALT,
  shift: SHIFT,
  super: SUPER,
}

const KEY_NAMES: Record<string, string> = {
  backspace: 'BackSpace',
  delete: 'Delete',
  down: 'Down',
  end: 'End',
  enter: 'Return',
  escape: 'Escape',
  home: 'Home',
  left: 'Left',
  pagedown: 'Page_Down',
  pageup: 'Page_Up',
  right: 'Right',
  tab: 'Tab',
  up: 'Up',
}

/** Reads "Alt+`", "Ctrl+Alt+Space" and the like. */
function parseAccelerator(accelerator: string): { symbol?: number; modifiers: number } {
  const parts = accelerator.toLowerCase().split('+')
  const name = parts.pop() ?? ''
  const modifiers = parts.reduce((all, part) => all | (MODIFIERS[part] ?? 0), 0)
  if (name.length === 1) return { symbol: name.charCodeAt(0), modifiers }
  const known = KEY_NAMES[name] ?? (/^f\d+$/.test(name) ? name.toUpperCase() : name)
  return { symbol: x11.keySyms[`XK_${known}`]?.code, modifiers }
}

function ask<Value>(request: (done: (error: Error | null, value: Value) => void) => void): Promise<Value> {
  return new Promise((resolve, reject) => request((error, value) => (error ? reject(error) : resolve(value))))
}
