import { omitBy } from 'es-toolkit'
import type { z } from 'zod'
import type { PersistStorage } from 'zustand/middleware'
import { shallow } from 'zustand/shallow'
import { getLogger } from '../logging/logger'

const logger = getLogger('local-storage')

/**
 * Keeps a small store in the browser's local storage, for what may be lost without harm. What is stored is checked
 * against the schema; without a readable value the store keeps its defaults.
 *
 * The library hands over the whole kept part at every change of its store. Only a new one is written, nothing is
 * written over what has not been read, and a full storage stops nobody.
 */
export function keepInLocalStorage<Kept extends object>(schema: z.ZodType<Kept>): PersistStorage<Partial<Kept>> {
  let last: Partial<Kept> | undefined
  return {
    getItem(name) {
      last = {}
      const text = attempt(`read ${name}`, () => localStorage.getItem(name))
      if (!text) return null
      const stored = attempt(`understand ${name}`, () => JSON.parse(text))
      const state = schema.safeParse(stored?.state)
      if (!state.success) return null
      // A field that the schema gave up must not hide the store's default.
      last = omitBy(state.data, value => value === undefined) as Partial<Kept>
      return { state: last, version: stored.version }
    },
    setItem(name, { state, version }) {
      if (!last || shallow(last, state)) return
      last = state
      attempt(`write ${name}`, () => localStorage.setItem(name, JSON.stringify({ state, version })))
    },
    removeItem(name) {
      attempt(`remove ${name}`, () => localStorage.removeItem(name))
    },
  }
}

function attempt<Result>(what: string, run: () => Result): Result | undefined {
  try {
    return run()
  } catch (error) {
    logger.warn(`Failed to ${what}:`, error)
    return undefined
  }
}
