// Apart from the store, since fresh settings bring the whole schema with them, which takes long to load.
import { createDefaultSettings } from '../../shared/settings/default-settings'
import type { Settings } from '../../shared/settings/settings'
import { store } from './store'

/** The settings as the page stored them, or fresh ones. */
export function getSettings(): Settings {
  return (store.get('settings') as Settings | undefined) ?? createDefaultSettings()
}
