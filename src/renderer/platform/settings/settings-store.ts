import { isPlainObject } from 'es-toolkit'
import { produce } from 'immer'
import { createStore, type StoreApi } from 'zustand/vanilla'
import type { Settings } from '../../../shared/settings/settings'
import type { SettingsService } from '../../core/settings/settings-service'
import { applySettingsAction, createSettingsUpdate, type SettingsAction } from '../../core/settings/settings-update'
import { getLogger } from '../logging/logger'

interface Hydration {
  hydrationStatus: 'idle' | 'hydrating' | 'hydrated' | 'error'
  hydrationError: string | null
}

interface Operations {
  /** Throws, and changes nothing, when the result would be invalid. */
  setSettings(action: SettingsAction): void
  getSettings(): Settings
  hydrate(): Promise<Settings>
  /** Stops following the settings. */
  destroy(): void
}

export type SettingsState = Settings & Hydration & Operations

type StatePart = Partial<SettingsState>
type StateChange = StatePart | ((draft: SettingsState) => StatePart | undefined) | ((draft: SettingsState) => void)

export interface SettingsStore extends Omit<StoreApi<SettingsState>, 'setState'> {
  /** Goes through the service like every other change; the state follows when the service has published it. */
  setState(change: StateChange, replace?: boolean): void
}

const logger = getLogger('settings-store')

/** What screens read of the settings. The service holds the record and is its only writer; the store mirrors it. */
export function createSettingsStore(service: SettingsService): SettingsStore {
  let loading: Promise<Settings> | undefined

  const store = createStore<SettingsState>()(() => ({
    ...service.getSettings(),
    hydrationStatus: 'idle',
    hydrationError: null,
    setSettings: action => service.updateSettings(applySettingsAction(service.getSettings(), action)),
    getSettings: () => service.getSettings(),
    hydrate() {
      loading ??= load()
      return loading
    },
    destroy: service.subscribe(settings => mirror(replaceSettingsProjection(store.getState(), settings), true)),
  }))
  const mirror = store.setState

  async function load(): Promise<Settings> {
    mirror({ hydrationStatus: 'hydrating', hydrationError: null })
    try {
      const settings = await service.hydrate()
      mirror({ hydrationStatus: 'hydrated', hydrationError: null })
      if (!hasProviders(settings)) logger.info('[CONFIG_DEBUG] onFinishHydration: providersCount=0')
      return settings
    } catch (error) {
      loading = undefined
      mirror({ hydrationStatus: 'error', hydrationError: error instanceof Error ? error.message : String(error) })
      throw error
    }
  }

  return Object.assign(store, {
    setState(change: StateChange, replace = false) {
      const next = nextState(store.getState(), change, replace)
      service.updateSettings(createSettingsUpdate(service.getSettings(), next))
    },
  })
}

/** The settings as they are now, with what belongs to the store itself. A field that has gone is gone here too. */
export function replaceSettingsProjection(state: SettingsState, settings: Settings): SettingsState {
  const { hydrationStatus, hydrationError, setSettings, getSettings, hydrate, destroy } = state
  return { ...settings, hydrationStatus, hydrationError, setSettings, getSettings, hydrate, destroy }
}

function nextState(state: SettingsState, change: StateChange, replace: boolean): SettingsState {
  // What comes in may be a part, or with `replace` too little: the service checks the whole.
  if (typeof change !== 'function') return replace ? (change as SettingsState) : { ...state, ...change }
  let isPart = false
  const answer = produce(state, draft => {
    const returned = change(draft)
    isPart = returned !== undefined && !replace
    return returned as SettingsState | undefined
  })
  // An edited draft is the whole next state: a field deleted from it stays away.
  return isPart ? { ...state, ...answer } : answer
}

const hasProviders = ({ providers }: Settings) => isPlainObject(providers) && Object.keys(providers).length > 0
