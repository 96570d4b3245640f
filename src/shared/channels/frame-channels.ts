import { channel } from './channel'

/** What a window needs of its page. Only the shell and the bridge use these. */
export const frameChannels = {
  /** The first report tells that the page is there. */
  'frame:report': channel<(state: PageState) => void>(),
  /** The pointer went down on the title bar (edge "") or on an edge, such as "n" or "se". */
  'frame:grab': channel<(edge: Edge | '', x: number, y: number) => void>(),
  /** The pointer has moved since; the answer comes when the window has followed. */
  'frame:drag': channel<(x: number, y: number) => void>(),
  'frame:toggle-maximized': channel<() => void>(),
  'frame:context-menu': channel<(target: MenuTarget) => void>(),
  /** The entry that was chosen in the menu of that number; -1 when it was closed. */
  'frame:menu-choice': channel<(menu: number, choice: number) => void>(),
  /** The path of the file that the page keeps under this number; "" when it has none. */
  'frame:file-path': channel<(file: number) => string>(),
}

export interface FrameEvents {
  /** Comes once the page is there, and with every change. */
  'frame:mode': [mode: WindowMode]
  'frame:show-menu': [menu: number, entries: (MenuEntry | null)[], x: number, y: number]
  /** The window was hidden, or is there again; its page notices neither. */
  'frame:shown': [shown: boolean]
}

export type WindowMode = 'normal' | 'maximized' | 'fullscreen' | 'minimized'
export type Edge = 'n' | 'ne' | 'e' | 'se' | 's' | 'sw' | 'w' | 'nw'

export interface PageState {
  focused: boolean
  dark: boolean
  /** Place and size of the window, as one text: they are only compared with the last report. */
  place: string
}

export interface MenuTarget {
  x: number
  y: number
  editable: boolean
  selection: string
}

/** One line of a menu; null in its place is a separator. */
export interface MenuEntry {
  label: string
  /** The keys that do the same, such as "Ctrl+C". */
  key?: string
  enabled?: boolean
}
