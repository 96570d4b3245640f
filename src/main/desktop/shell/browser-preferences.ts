import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { isRecord } from '../../../shared/records'

interface Preferences {
  [name: string]: boolean | number | string | Preferences
}

/** What the program wants of its browser and no command line can say. */
const WANTED: Preferences = {
  // "Save password?" would cover the window's buttons, and put people's keys into a store of the browser's own.
  credentials_enable_service: false,
  // Its own notice of a saved file is squeezed into a white box, as this window has no place for it.
  download_bubble: { partial_view_enabled: false },
  // Under the pointer a link would have its host name looked up, in which a hostile text can tell what stands in the chat.
  net: { network_prediction_options: 2 },
  profile: {
    password_manager_enabled: false,
    // People have asked for each of them.
    default_content_setting_values: { automatic_downloads: 1 },
  },
}

/** Puts the wanted values beside what stands in the profile. Only before the browser starts, which writes the file too. */
export function setPreferences(profile: string, wanted = WANTED): void {
  const file = join(profile, 'Default', 'Preferences')
  const found = read(file)
  const merged = merge(found, wanted)
  if (JSON.stringify(merged) === JSON.stringify(found)) return
  mkdirSync(join(profile, 'Default'), { recursive: true, mode: 0o700 })
  writeFileSync(`${file}.new`, JSON.stringify(merged), { mode: 0o600 })
  renameSync(`${file}.new`, file)
}

/** A damaged file counts as none, as it does for the browser. */
function read(file: string): object {
  if (!existsSync(file)) return {}
  try {
    const found: unknown = JSON.parse(readFileSync(file, 'utf8'))
    return isRecord(found) ? found : {}
  } catch {
    return {}
  }
}

function merge(found: object, wanted: Preferences): object {
  const merged: Record<string, unknown> = { ...found }
  for (const [name, value] of Object.entries(wanted)) {
    const before = merged[name]
    merged[name] = isRecord(value) ? merge(isRecord(before) ? before : {}, value) : value
  }
  return merged
}
