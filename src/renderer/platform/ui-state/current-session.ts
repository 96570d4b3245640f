import { atomWithStorage } from 'jotai/utils'
import { z } from 'zod'
import { keepAtomLocally } from './local-storage'

/** The chat that is open. Read at once, since code outside of screens asks for it too. */
export const currentSessionIdAtom = atomWithStorage<string | null>(
  '_currentSessionIdCachedAtom',
  null,
  keepAtomLocally(z.string().nullable()),
  { getOnInit: true },
)
