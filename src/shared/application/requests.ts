import { z } from 'zod'
import { jsonText } from '../json-text'

/** The part of the shortcuts that works outside the window; null stands for the stored settings. */
export const ShortcutRequestSchema = jsonText(z.object({ quickToggle: z.string().optional() }).nullable())

/** What became of the key that shows the window: another program may hold it, and not every display or keyboard has it. */
export type ToggleKeyState = 'works' | 'off' | 'taken' | 'no keys' | 'no such key'

export const ProxyRequestSchema = jsonText(z.object({ proxy: z.string().optional() }))

export const TrackingEventSchema = jsonText(
  z.object({ name: z.string(), params: z.record(z.string(), z.unknown()).optional() }),
)
