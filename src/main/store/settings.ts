// Apart from the store, since fresh settings bring the whole schema with them, which takes long to load.
import { createDefaultSettings } from '../../shared/settings/default-settings'
import type { Settings } from '../../shared/settings/settings'
import { store } from './store'

/** The settings as the page stored them, with defaults for all that is missing: an old or damaged file may lack much. */
export function getSettings(): Settings {
  const stored = store.get('settings')
  return { ...createDefaultSettings(), ...(typeof stored === 'object' && stored) }
}
