// What the browser cannot do for its window on an X display: take the frame off, hide the window, hear global keys.
import x11 from 'x11'

export interface X11Window {
  /** False without a window manager, where nobody maximises or minimises a window. */
  managed: boolean
  setMinimum(width: number, height: number): Promise<void>
  show(): void
  hide(): void
}

export interface X11Display {
  /** Takes the frame off the next window that a process opens, before it can be seen. */
  adopt(pid: number): Promise<X11Window>
  /** Fails when another program has the key. */
  grabKey(accelerator: string, run: () => void): Promise<void>
  releaseKeys(): void
  close(): void
}

export async function connectX11(): Promise<X11Display> {
  const { client, screen } = await ask<Display>(done => x11.createClient(done))
  const root = screen[0]?.root ?? 0
  client.on('error', () => {}) // the window that it was about has just gone

  const atom = (name: string) => ask<number>(done => client.InternAtom(false, name, done))
  async function read(window: number, property: number): Promise<number[]> {
    const { data } = await ask<{ data: Buffer }>(done => client.GetProperty(0, window, property, 0, 0, 4096, done))
    return Array.from({ length: data.length / 4 }, (_, index) => data.readUInt32LE(index * 4))
  }
  const [activeWindow, frameHints, manager, processId, sizeHints, sizeHintsType] = await Promise.all([
    atom('_NET_ACTIVE_WINDOW'),
    atom('_MOTIF_WM_HINTS'),
    atom('_NET_SUPPORTING_WM_CHECK'),
    atom('_NET_WM_PID'),
    atom('WM_NORMAL_HINTS'),
    atom('WM_SIZE_HINTS'),
  ])

  /** By process: the window that it opens next. */
  const expected = new Map<number, (window: number) => void>()
  /** What to do when a window changes one of its properties. */
  const changes = new Map<number, (property: number) => void>()
  async function framed(window: number): Promise<void> {
    const [pid = 0] = await read(window, processId)
    expected.get(pid)?.(window)
    expected.delete(pid)
  }

  const firstKey = client.display.min_keycode
  const keyboard = await ask<number[][]>(done =>
    client.GetKeyboardMapping(firstKey, client.display.max_keycode - firstKey + 1, done),
  )
  const grabbed = new Map<string, () => void>()

  client.on('event', event => {
    switch (event.name) {
      case 'CreateNotify':
        if (expected.size) client.ChangeWindowAttributes(event.wid, { eventMask: client.eventMask.PropertyChange })
        break
      case 'PropertyNotify':
        changes.get(event.wid)?.(event.atom)
        // The browser asks for a frame shortly before it shows a window.
        if (event.atom === frameHints && expected.size) framed(event.wid).catch(() => {}) // it has closed
        break
      case 'KeyPress': {
        const modifiers = event.buttons & ALL_MODIFIERS & ~(CAPS_LOCK | NUM_LOCK)
        grabbed.get(`${event.keycode} ${modifiers}`)?.()
      }
    }
  })
  client.ChangeWindowAttributes(root, { eventMask: client.eventMask.SubstructureNotify })

  return {
    async adopt(pid) {
      const window = await new Promise<number>(resolve => expected.set(pid, resolve))
      client.ChangeProperty(0, window, frameHints, frameHints, 32, NO_FRAME)
      const managed = (await read(root, manager)).length > 0
      return {
        managed,
        async setMinimum(width, height) {
          async function limit() {
            const hints = await read(window, sizeHints)
            const [flags = 0] = hints
            if (hints.length !== 18 || (hints[5] === width && hints[6] === height)) return
            const limited = [flags | HAS_MIN_SIZE, ...hints.slice(1, 5), width, height, ...hints.slice(7)]
            client.ChangeProperty(0, window, sizeHints, sizeHintsType, 32, limited)
          }
          // The browser writes limits of its own again and again.
          changes.set(window, property => {
            if (property === sizeHints) limit().catch(() => {}) // it has closed
          })
          await limit()
        },
        hide: () => client.UnmapWindow(window),
        show() {
          client.MapWindow(window)
          if (managed) client.SendClientMessage(root, window, activeWindow, 32, [ASKED_BY_USER, 0, 0, 0, 0])
          else client.SetInputFocus(window, REVERT_TO_PARENT)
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

type Display = Parameters<Parameters<typeof x11.createClient>[0]>[1]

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
