import { atomWithStorage } from 'jotai/utils'

/** The chat that is open. Read at once, since code outside of screens asks for it too. */
export const currentSessionIdAtom = atomWithStorage<string | null>('_currentSessionIdCachedAtom', null, undefined, {
  getOnInit: true,
})
