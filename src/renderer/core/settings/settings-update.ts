// The rules by which a change becomes a new settings record.
import { produce } from 'immer'
import { findingBadEntries } from '../../../shared/lenient'
import { type Settings, SettingsSchema } from '../../../shared/settings/settings'
import { createMemoryStateToken } from './memory-state-token'

/** Fields to replace, or a function that gives them for the current record. A field set to undefined is cleared. */
export type SettingsChange = Partial<Settings> | ((current: Settings) => Partial<Settings>)

/** Fields to replace, or a function that edits a draft of the current record or returns another one. */
export type SettingsAction = Partial<Settings> | ((draft: Settings) => Settings) | ((draft: Settings) => void)

const FIELDS = SettingsSchema.keyof().options

/** `SettingsSchema` alone would let a single bad entry take all others of its list or map with it. */
export const SettingsEntriesSchema = findingBadEntries(SettingsSchema)

/** Throws when the change would make the record invalid. Fields that it does not name stay as they are. */
export function applySettingsChange(current: Settings, change: SettingsChange): Settings {
  const fields = typeof change === 'function' ? change(current) : change
  const checked = checkSettings({ ...current, ...fields })
  const next = { ...current }
  for (const field of FIELDS) {
    if (field in fields && !Object.is(fields[field], current[field])) copyField(next, checked, field)
  }
  const isMemoryOn = (settings: Settings) => settings.memoryEnabled !== false
  if (isMemoryOn(current) !== isMemoryOn(checked)) next.memoryStateToken = createMemoryStateToken()
  return next
}

/** The change that turns one record into another; throws when the other is invalid. */
export function createSettingsUpdate(current: Settings, next: Settings): Partial<Settings> {
  const checked = checkSettings(next)
  const update: Partial<Settings> = {}
  for (const field of FIELDS) {
    if (!Object.is(next[field], current[field])) copyField(update, checked, field)
  }
  return update
}

export function applySettingsAction(current: Settings, action: SettingsAction): Partial<Settings> {
  if (typeof action !== 'function') return action
  return createSettingsUpdate(current, produce(current, action))
}

function checkSettings(settings: Settings): Settings {
  SettingsEntriesSchema.parse(settings)
  return SettingsSchema.parse(settings)
}

function copyField<K extends keyof Settings>(target: Partial<Settings>, source: Settings, field: K) {
  target[field] = source[field]
}
