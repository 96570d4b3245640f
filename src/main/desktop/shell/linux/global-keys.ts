// Keys that reach the program while another one has the focus.
import x11 from 'x11'
import { ask, type X11Display } from './x11-display'

/**
 * One listener for the whole display serves every grabbed key: grab asks the server for the key
 * and notes its action, the listener looks the action up, releaseAll gives back both.
 */
export class GlobalKeys {
  /**
   * By keycode and modifiers without the locks: Ctrl+Alt on keycode 65 is "65 12", as 4 | 8 = 12.
   * Listener and grab must build this text alike.
   */
  private readonly actions = new Map<string, () => void>()
  private readonly keyboard: Promise<number[][]>

  constructor(private readonly display: X11Display) {
    const { client } = display
    const { min_keycode: first, max_keycode: last } = client.display
    // Both ends count, hence the + 1. Row 0 belongs to the first keycode, which grab adds back to
    // the index.
    this.keyboard = ask(done => client.GetKeyboardMapping(first, last - first + 1, done))
    client.on('event', event => {
      if (event.name !== 'KeyPress') return
      // The mask drops the pointer buttons, which lie above the low eight bits. With Num Lock on,
      // Ctrl+Alt arrives as 28 and becomes 12 again.
      const modifiers = event.buttons & ALL_MODIFIERS & ~(CAPS_LOCK | NUM_LOCK)
      this.actions.get(`${event.keycode} ${modifiers}`)?.()
    })
  }

  async grab(accelerator: string, run: () => void): Promise<'works' | 'taken' | 'no such key'> {
    const { client, root } = this.display
    const { symbol, modifiers } = parseAccelerator(accelerator)
    // Only the first symbol of a key is compared, the one it gives without Shift.
    const index = (await this.keyboard).findIndex(([plain]) => plain === symbol)
    if (index < 0) return 'no such key'
    const key = client.display.min_keycode + index
    // The locks count as modifiers, so each of their states is a key of its own.
    try {
      for (const locks of [0, CAPS_LOCK, NUM_LOCK, CAPS_LOCK | NUM_LOCK]) {
        await ask<void>(done => client.GrabKey(root, 0, modifiers | locks, key, ASYNC, ASYNC, done))
      }
    } catch {
      return 'taken' // the only reason that the server has to refuse it
    }
    // Set only once all four grabs are granted, so a refused key never gets an action.
    this.actions.set(`${key} ${modifiers}`, run)
    return 'works'
  }

  releaseAll(): void {
    this.display.client.UngrabKey(this.display.root, ANY_KEY, ANY_MODIFIER)
    this.actions.clear()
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
  // For the printable characters of Latin-1 the key symbol equals the character code: "a" is 97.
  if (name.length === 1) return { symbol: name.charCodeAt(0), modifiers }
  // "f5" becomes "F5", while "space" is already spelt as in the table.
  const known = KEY_NAMES[name] ?? (/^f\d+$/.test(name) ? name.toUpperCase() : name)
  return { symbol: x11.keySyms[`XK_${known}`]?.code, modifiers }
}
