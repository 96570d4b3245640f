import { createInitialRecord } from './initial-values'
import { type Settings, SettingsSchema } from './settings'

/** The settings of a fresh installation; each call makes records of its own. */
export function createDefaultSettings(): Settings {
  return createInitialRecord(SettingsSchema)
}
