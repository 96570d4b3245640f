// A browser has its window framed by the window manager, and cannot hide it. On an X display another program can.
import { setTimeout } from 'node:timers/promises'
import type { Event } from 'x11'
import { HOST } from '../page-server'
import { prepareUnseen } from './unseen-window'
import { ask, type X11Display } from './x11-display'

const APPEARS_WITHIN_MS = 3000
const NO_FRAME = [2, 0, 0, 0, 0]
const HAS_MIN_SIZE = 16
const ASKED_BY_USER = 2
const REVERT_TO_PARENT = 2

export interface FramelessWindow {
  /** False without a window manager, where nobody maximises or minimises a window. */
  managed: boolean
  setMinimum(width: number, height: number): Promise<void>
  /** Nothing of a new window is to be seen before. */
  reveal(): void
  show(): void
  hide(): void
  /** It is no longer watched. */
  closed(): void
}

/**
 * Takes the frame off the window that a process opens, before it can be seen. Null when no such window has appeared
 * soon after the process has started, as with a browser in a container, which counts its processes anew.
 */
export async function takeFrameOff(
  display: X11Display,
  pid: number,
  started: Promise<void>,
): Promise<FramelessWindow | null> {
  const { client, root, atom, read } = display
  const [keepUnseen, frameHints, sizeHints, sizeHintsType, activeWindow, manager, name, text] = await Promise.all([
    prepareUnseen(display),
    atom('_MOTIF_WM_HINTS'),
    atom('WM_NORMAL_HINTS'),
    atom('WM_SIZE_HINTS'),
    atom('_NET_ACTIVE_WINDOW'),
    atom('_NET_SUPPORTING_WM_CHECK'),
    atom('_NET_WM_NAME'),
    atom('UTF8_STRING'),
  ])
  const window = await waitForWindow(display, pid, frameHints, started)
  if (window === null) return null
  client.ChangeProperty(0, window, frameHints, frameHints, 32, NO_FRAME)
  const reveal = keepUnseen(window)
  const managed = (await read(root, manager)).length > 0

  let minimum: [width: number, height: number] | null = null
  const limitSize = async () => {
    const hints = await read(window, sizeHints)
    const [flags = 0] = hints
    if (!minimum || hints.length !== 18 || (hints[5] === minimum[0] && hints[6] === minimum[1])) return
    const limited = [flags | HAS_MIN_SIZE, ...hints.slice(1, 5), ...minimum, ...hints.slice(7)]
    client.ChangeProperty(0, window, sizeHints, sizeHintsType, 32, limited)
  }
  const nameAfterProgram = async () => {
    const { data } = await ask<{ data: Buffer }>(done => client.GetProperty(0, window, name, text, 0, 100, done))
    if (data.toString().startsWith(HOST)) client.ChangeProperty(0, window, name, text, 8, [...Buffer.from('Parlane')])
  }
  // The browser writes limits of its own again and again, and names the window after an address that has no title yet.
  const watch = (event: Event) => {
    if (event.name !== 'PropertyNotify' || event.wid !== window) return
    const mend = event.atom === sizeHints ? limitSize : event.atom === name ? nameAfterProgram : null
    mend?.().catch(() => {}) // it has closed
  }
  client.on('event', watch)
  await nameAfterProgram()

  return {
    managed,
    async setMinimum(width, height) {
      minimum = [width, height]
      await limitSize()
    },
    reveal,
    hide: () => client.UnmapWindow(window),
    show() {
      client.MapWindow(window)
      if (managed) client.SendClientMessage(root, window, activeWindow, 32, [ASKED_BY_USER, 0, 0, 0, 0])
      else client.SetInputFocus(window, REVERT_TO_PARENT)
    },
    closed: () => client.off('event', watch),
  }
}

/** The browser asks for a frame shortly before it shows a window, and for its other windows not at all. */
async function waitForWindow(
  { client, root, atom, read }: X11Display,
  pid: number,
  frameHints: number,
  started: Promise<void>,
): Promise<number | null> {
  const [processId, clientList] = await Promise.all([atom('_NET_WM_PID'), atom('_NET_CLIENT_LIST')])
  let found = (_: number) => {}
  const appeared = new Promise<number>(resolve => {
    found = resolve
  })
  async function look(window: number) {
    const [[owner], hints] = await Promise.all([read(window, processId), read(window, frameHints)])
    if (owner === pid && hints.length) found(window)
  }
  const lookQuietly = (window: number) => void look(window).catch(() => {}) // it has closed

  const watch = (event: Event) => {
    if (event.name === 'CreateNotify') {
      client.ChangeWindowAttributes(event.wid, { eventMask: client.eventMask.PropertyChange })
      lookQuietly(event.wid) // The browser may have asked before we listened.
    } else if (event.name === 'PropertyNotify' && event.atom === frameHints) lookQuietly(event.wid)
  }
  client.on('event', watch)
  client.ChangeWindowAttributes(root, { eventMask: client.eventMask.SubstructureNotify })
  // It may have been faster than we.
  const { children } = await ask<{ children: number[] }>(done => client.QueryTree(root, done))
  for (const window of [...children, ...(await read(root, clientList))]) lookQuietly(window)
  try {
    return await Promise.race([appeared, started.then(() => setTimeout(APPEARS_WITHIN_MS, null))])
  } finally {
    client.off('event', watch)
  }
}
