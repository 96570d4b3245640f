// Where the window was, so that it opens there again, on whatever displays there are then.

import type { Store } from '../../store/store'
import type { Display, Rect, ShellWindow } from '../shell/shell'

export const WindowMode = { Maximized: 0, Normal: 1, Minimized: 2, Fullscreen: 3 } as const
export type WindowMode = (typeof WindowMode)[keyof typeof WindowMode]

export interface WindowState extends Partial<Rect> {
  width: number
  height: number
  mode: WindowMode
  /** Missing in old states, whose place and size may be those of the maximised window. */
  normalBoundsVersion?: number
  display?: string
}

export const minWidth = 280
export const minHeight = 450
const STANDARD_SIZE = { width: 1024, height: 768 }
/** So much of the window stays in reach at the right and lower edge. */
const REACHABLE = 128
const storeKey = 'windowState'
const currentNormalBoundsVersion = 1

export function defaultWindowState(mode: WindowMode = WindowMode.Normal): WindowState {
  return { ...STANDARD_SIZE, mode }
}

/** The state to open with. */
export function getState(store: Pick<Store, 'get'>, displays: readonly Display[]): WindowState {
  const stored = store.get(storeKey) as WindowState | undefined
  const valid = stored && validateWindowState(stored, displays)
  return valid ? repairLegacyMaximizedState(valid, displays) : defaultWindowState()
}

export async function saveState(store: Pick<Store, 'get' | 'set'>, { bounds, mode }: ShellWindow): Promise<void> {
  const modes = { fullscreen: WindowMode.Fullscreen, maximized: WindowMode.Maximized }
  const state: WindowState = {
    ...bounds,
    mode: mode === 'fullscreen' || mode === 'maximized' ? modes[mode] : WindowMode.Normal,
    normalBoundsVersion: currentNormalBoundsVersion,
  }
  const stored = store.get(storeKey)
  if (JSON.stringify(stored) !== JSON.stringify(state)) await store.set(storeKey, state)
}

/** The state as the displays of today allow it, or null when it is of no use. */
export function validateWindowState(state: WindowState, displays: readonly Display[]): WindowState | null {
  const rect = readRect(state)
  if (!rect) return null
  const wanted = { ...rect, width: Math.max(rect.width, minWidth), height: Math.max(rect.height, minHeight) }

  const [only, another] = displays
  if (only && !another) {
    const area = getWorkingArea(only)
    return { ...state, ...(area ? fitInto(wanted, area) : wanted) }
  }
  if (state.mode === WindowMode.Fullscreen && state.display !== undefined) {
    const display = displays.find(({ id }) => id === state.display)
    if (display) return { ...defaultWindowState(WindowMode.Fullscreen), x: display.bounds.x, y: display.bounds.y }
  }
  const area = findBestDisplay(wanted, displays)
  return area && overlap(wanted, area) > 0 ? { ...state, ...wanted } : null
}

/** Old states of a maximised window may hold its maximised size as the normal one. */
export function repairLegacyMaximizedState(state: WindowState, displays: readonly Display[]): WindowState {
  const rect = readRect(state)
  if (state.mode !== WindowMode.Maximized || typeof state.normalBoundsVersion === 'number' || !rect) return state
  const area = findBestDisplay(rect, displays)
  if (!area || rect.width < area.width || rect.height < area.height) return state
  const width = Math.min(STANDARD_SIZE.width, area.width)
  const height = Math.min(STANDARD_SIZE.height, area.height)
  return {
    ...state,
    x: Math.round(area.x + (area.width - width) / 2),
    y: Math.round(area.y + (area.height - height) / 2),
    width,
    height,
  }
}

function readRect({ x, y, width, height }: Partial<Rect>): Rect | null {
  if (!isNumber(x) || !isNumber(y) || !isNumber(width) || !isNumber(height)) return null
  return width > 0 && height > 0 ? { x, y, width, height } : null
}

const isNumber = (value: unknown): value is number => Number.isFinite(value)

function getWorkingArea({ workArea, bounds }: Display): Rect | null {
  return [workArea, bounds].find(area => area.width > 0 && area.height > 0) ?? null
}

function fitInto(rect: Rect, area: Rect): Rect {
  const width = Math.min(rect.width, area.width)
  const height = Math.min(rect.height, area.height)
  const place = (start: number, size: number, areaStart: number, areaSize: number) => {
    const tooFar = start > areaStart + areaSize - REACHABLE
    return Math.max(tooFar ? areaStart + areaSize - size : start, areaStart)
  }
  return {
    x: place(rect.x, width, area.x, area.width),
    y: place(rect.y, height, area.y, area.height),
    width,
    height,
  }
}

/** The working area of the display that shows most of the rectangle, or else is nearest to it. */
function findBestDisplay(rect: Rect, displays: readonly Display[]): Rect | null {
  const areas = displays.map(getWorkingArea).filter(area => area !== null)
  const rank = (area: Rect) => overlap(rect, area) || -distance(rect, area)
  return areas.reduce<Rect | null>((best, area) => (best && rank(best) >= rank(area) ? best : area), null)
}

function overlap(a: Rect, b: Rect): number {
  const width = Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x)
  const height = Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y)
  return width > 0 && height > 0 ? width * height : 0
}

function distance(a: Rect, b: Rect): number {
  return Math.hypot(a.x + a.width / 2 - b.x - b.width / 2, a.y + a.height / 2 - b.y - b.height / 2)
}
