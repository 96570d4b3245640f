// Short facts that outlive their chat: one list for all chats, and one for each copilot that remembers for itself.
import { isPlainObject } from 'es-toolkit'
import {
  MEMORY_ENTRY_MAX_CHARS,
  MEMORY_MAX_ENTRIES,
  type MemoryEntry,
  MemoryEntrySchema,
} from '../../../shared/settings/session-settings'
import { storage } from '../../platform/storage'
import { withCopilotMemoriesLock, withMemoriesLock } from './mutation-lock'

const GLOBAL_KEY = 'agent-memories'
const COPILOTS_KEY = 'copilot-memories'

/** Whose memory is meant. */
export type MemoryScope =
  | { type: 'global' }
  /** The epoch is that of the moment in which a reply began: what a deleted copilot still wants to store is refused. */
  | { type: 'copilot'; copilotId: string; epoch: number }

export const GLOBAL_SCOPE: MemoryScope = { type: 'global' }

/** Grows when a copilot is deleted. Nothing that runs outlives the page, so neither do these. */
const epochs = new Map<string, number>()

export function copilotScope(copilotId: string): MemoryScope {
  return { type: 'copilot', copilotId, epoch: epochs.get(copilotId) ?? 0 }
}

const isRetired = (scope: MemoryScope) => scope.type === 'copilot' && scope.epoch !== (epochs.get(scope.copilotId) ?? 0)

export async function listMemoriesForScope(scope: MemoryScope): Promise<MemoryEntry[]> {
  const stored = scope.type === 'global' ? await readGlobal() : (await readCopilots())[scope.copilotId]
  return keepValid(stored)
}

/** By the id of the copilot. */
export async function listAllCopilotMemories(): Promise<Map<string, MemoryEntry[]>> {
  return new Map(Object.entries(await readCopilots()).map(([id, stored]) => [id, keepValid(stored)]))
}

export type MemoryAddition = { ok: true; entry: MemoryEntry } | { ok: false; error: string }

const DELETED_COPILOT: MemoryAddition = {
  ok: false,
  error: 'This copilot has been deleted, so its memory is no longer available.',
}

type ReadBy = Pick<MemoryEntry, 'isUnread'>

export function addMemoryForScope(scope: MemoryScope, content: string, readBy: ReadBy = {}): Promise<MemoryAddition> {
  return change<MemoryAddition>(scope, entries => {
    const addition = isRetired(scope) ? DELETED_COPILOT : buildMemoryAddition(entries, content, readBy)
    return addition.ok ? { result: addition, entries: [...entries, addition.entry] } : { result: addition }
  })
}

/** Whether there was such an entry. */
export function deleteMemoryForScope(scope: MemoryScope, id: string): Promise<boolean> {
  return change(scope, entries => {
    const kept = entries.filter(entry => entry.id !== id)
    return kept.length < entries.length ? { result: true, entries: kept } : { result: false }
  })
}

export interface MemoryImport {
  imported: number
  skippedDuplicate: number
  skippedEmpty: number
  skippedTooLong: number
  skippedLimit: number
}

/** Into the global list, in one write. */
export function importMemories(texts: readonly string[]): Promise<MemoryImport> {
  return change(GLOBAL_SCOPE, stored => {
    const counts: MemoryImport = {
      imported: 0,
      skippedDuplicate: 0,
      skippedEmpty: 0,
      skippedTooLong: 0,
      skippedLimit: 0,
    }
    const entries = [...stored]
    for (const text of texts) {
      const refusal = refuse(entries, text.trim())
      if (!refusal) entries.push(newEntry(entries, text.trim()))
      counts[refusal ? SKIPPED[refusal] : 'imported']++
    }
    return { result: counts, ...(counts.imported > 0 && { entries }) }
  })
}

/** Forgets all that a copilot has remembered. */
export function clearCopilotMemories(copilotId: string): Promise<void> {
  return withCopilotMemoriesLock(() => removeCopilot(copilotId))
}

/** The same for a copilot that was deleted: a reply that still runs can't bring its memory back. */
export function retireCopilotMemories(copilotId: string): Promise<void> {
  return withCopilotMemoriesLock(() => {
    epochs.set(copilotId, (epochs.get(copilotId) ?? 0) + 1)
    return removeCopilot(copilotId)
  })
}

type Refusal = 'empty' | 'too-long' | 'duplicate' | 'full'

const ERRORS: Record<Refusal, string> = {
  empty: 'Memory content is empty.',
  'too-long': `Memory content exceeds ${MEMORY_ENTRY_MAX_CHARS} characters. Save a shorter fact.`,
  duplicate: 'An identical memory already exists.',
  full: `Memory limit of ${MEMORY_MAX_ENTRIES} entries reached. Delete stale entries with delete_memory first.`,
}
const SKIPPED: Record<Refusal, keyof MemoryImport> = {
  empty: 'skippedEmpty',
  'too-long': 'skippedTooLong',
  duplicate: 'skippedDuplicate',
  full: 'skippedLimit',
}

function buildMemoryAddition(entries: readonly MemoryEntry[], text: string, readBy: ReadBy): MemoryAddition {
  const content = text.trim()
  const refusal = refuse(entries, content)
  return refusal
    ? { ok: false, error: ERRORS[refusal] }
    : { ok: true, entry: { ...newEntry(entries, content), ...readBy } }
}

function refuse(entries: readonly MemoryEntry[], content: string): Refusal | undefined {
  if (!content) return 'empty'
  if (content.length > MEMORY_ENTRY_MAX_CHARS) return 'too-long'
  if (entries.some(entry => entry.content === content)) return 'duplicate'
  return entries.length >= MEMORY_MAX_ENTRIES ? 'full' : undefined
}

function newEntry(entries: readonly MemoryEntry[], content: string): MemoryEntry {
  const createdAt = Date.now()
  let id: string
  do id = `m${createdAt.toString(36)}${Math.random().toString(36).slice(2, 6)}`
  while (entries.some(entry => entry.id === id))
  return { id, content, createdAt }
}

// The stored lists

type Change<Result> = (entries: MemoryEntry[]) => { result: Result; entries?: MemoryEntry[] }

/** Gives the change the entries that are in order. */
function change<Result>(scope: MemoryScope, run: Change<Result>): Promise<Result> {
  if (scope.type === 'global') {
    return withMemoriesLock(async () => {
      const { result, entries } = run(keepValid(await readGlobal()))
      if (entries) await storage.setItemNow(GLOBAL_KEY, entries)
      return result
    })
  }
  return withCopilotMemoriesLock(async () => {
    const copilots = await readCopilots()
    const { result, entries } = run(keepValid(copilots[scope.copilotId]))
    if (entries?.length) await storage.setItemNow(COPILOTS_KEY, { ...copilots, [scope.copilotId]: entries })
    else if (entries) await removeCopilot(scope.copilotId)
    return result
  })
}

/** A damaged entry must not take the others with it. */
function keepValid(stored: unknown): MemoryEntry[] {
  if (!Array.isArray(stored)) return []
  return stored.flatMap(entry => MemoryEntrySchema.safeParse(entry).data ?? [])
}

async function removeCopilot(copilotId: string): Promise<void> {
  const { [copilotId]: removed, ...others } = await readCopilots()
  if (removed !== undefined) await storage.setItemNow(COPILOTS_KEY, others)
}

const readGlobal = () => storage.getItem<unknown>(GLOBAL_KEY, null)

async function readCopilots(): Promise<Record<string, unknown>> {
  const stored = await storage.getItem<unknown>(COPILOTS_KEY, null)
  return isPlainObject(stored) ? stored : {}
}
