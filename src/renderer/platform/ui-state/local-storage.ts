import { omitBy } from 'es-toolkit'
import { z } from 'zod'
import type { PersistStorage } from 'zustand/middleware'
import { shallow } from 'zustand/shallow'
import { getLogger } from '../logging/logger'

const logger = getLogger('local-storage')

// For what may be lost without harm: a full storage stops nobody, and what can't be read counts as missing.

export function readLocally<Value>(name: string, schema: z.ZodType<Value>): Value | undefined {
  const value = attempt(`read ${name}`, () => JSON.parse(localStorage.getItem(name) ?? 'null'))
  return schema.safeParse(value).data
}

/** Without a value, nothing stays. */
export function keepLocally(name: string, value: unknown): void {
  attempt(`keep ${name}`, () =>
    value === undefined ? localStorage.removeItem(name) : localStorage.setItem(name, JSON.stringify(value)),
  )
}

/** The same for an atom. */
export function keepAtomLocally<Value>(schema: z.ZodType<Value>) {
  return {
    getItem: (name: string, initial: Value): Value => readLocally(name, schema) ?? initial,
    setItem: keepLocally,
    removeItem: (name: string) => keepLocally(name, undefined),
  }
}

/**
 * Keeps a small store in the browser's local storage. Without a readable value it keeps its defaults.
 *
 * The library hands over the whole kept part at every change of its store. Only a new one is written, and nothing is
 * written over what has not been read.
 */
export function keepInLocalStorage<Kept extends object>(
  schema: z.ZodType<Kept>,
  keep: (name: string, value: object) => void = keepLocally,
): PersistStorage<Partial<Kept>> {
  const StoredSchema = z.object({ state: schema, version: z.number().optional() })
  let last: Partial<Kept> | undefined
  return {
    getItem(name) {
      last = {}
      const stored = readLocally(name, StoredSchema)
      if (!stored) return null
      // A field that the schema gave up must not hide the store's default.
      last = omitBy(stored.state, value => value === undefined) as Partial<Kept>
      return { state: last, version: stored.version }
    },
    setItem(name, { state, version }) {
      if (!last || shallow(last, state)) return
      last = state
      keep(name, { state, version })
    },
    removeItem(name) {
      keepLocally(name, undefined)
    },
  }
}

export function attempt<Result>(what: string, run: () => Result): Result | undefined {
  try {
    return run()
  } catch (error) {
    logger.warn(`Failed to ${what}:`, error)
    return undefined
  }
}
