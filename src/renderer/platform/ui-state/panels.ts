/*
 * Holds panel state in jotai atoms: the drawer's flag starts as false on each page load, while the
 * collapsed groups come back from local storage.
 */
import { atom, getDefaultStore } from 'jotai'
import { atomWithStorage } from 'jotai/utils'
import { z } from 'zod'
import { keepAtomLocally } from './local-storage'

export const showThreadHistoryDrawerAtom = atom(false)

/** Provider id → true when its group is collapsed in the model picker. */
export const collapsedProvidersAtom = atomWithStorage<Readonly<Record<string, boolean>>>(
  'collapsedProviders',
  {},
  keepAtomLocally(z.record(z.string(), z.boolean())),
  { getOnInit: true },
)

export function toggleProviderCollapsed(providerId: string): void {
  // A provider without an entry counts as expanded, so its first toggle stores true.
  getDefaultStore().set(collapsedProvidersAtom, collapsed => ({ ...collapsed, [providerId]: !collapsed[providerId] }))
}
