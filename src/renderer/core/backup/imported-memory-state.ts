// Each chat remembers under which state of the agent's memory its prompt was built, and builds a new one when that has
// changed. A backup brings the memory of another time, so its chats and what is here must not be taken for one another.
import { isPlainObject } from 'es-toolkit'
import { isRecord } from '../../../shared/records'
import type { Session, SessionThread } from '../../../shared/session/session'
import type { SessionPromptContextSnapshot } from '../../../shared/settings/session-settings'
import { changeItems } from '../change-items'
import {
  combineMemoryStateTokens,
  createMemoryStateToken,
  isMemoryStateToken,
  parseCopilotMemoryStateTokens,
} from '../settings/memory-state-token'

const OWNERS = 'copilot-memory-owners'
const TOKENS = 'copilot-memory-state-tokens'
const MEMORIES = 'copilot-memories'
/** The values that tell of the copilots' own memory. */
export const COPILOT_MEMORY_KEYS = [OWNERS, TOKENS, MEMORIES] as const

type CopilotMemoryValues = Partial<Record<(typeof COPILOT_MEMORY_KEYS)[number], unknown>>

/** Of a backup, or of this installation: the settings, and values of other keys. */
export interface MemoryRecords {
  settings?: unknown
  values?: Readonly<Record<string, unknown>> | undefined
}

interface MemoryState {
  isGlobalEnabled: boolean
  globalToken: string
  /** Copilots that remember for themselves. */
  owners: ReadonlySet<string>
  copilotTokens: ReadonlyMap<string, string>
}

export interface ImportedMemoryState {
  isGlobalImported: boolean
  affectedCopilotIds: ReadonlySet<string>
  /** As the chats of the backup know it. */
  source: MemoryState
  /** As it is once the backup is restored. */
  final: MemoryState
}

/** All memory that the backup replaces gets a new token: gives the backup's records with it. */
export function resolveImportedMemoryState<Imported extends MemoryRecords>(
  imported: Imported,
  current: { settings: unknown; values: CopilotMemoryValues },
): { state: ImportedMemoryState; records: Imported } {
  const here = readState(current.settings, current.values)
  const values: CopilotMemoryValues = { ...current.values, ...imported.values }
  const isGlobalImported = imported.settings !== undefined
  const source = readState(isGlobalImported ? imported.settings : current.settings, values)

  const heldKeys = COPILOT_MEMORY_KEYS.filter(key => imported.values && Object.hasOwn(imported.values, key))
  const affectedCopilotIds = new Set(
    heldKeys.flatMap(key => [current.values, imported.values].flatMap(records => listCopilots(key, records?.[key]))),
  )
  const copilotTokens = new Map(here.copilotTokens)
  for (const id of affectedCopilotIds) copilotTokens.set(id, createMemoryStateToken())
  const globalToken = isGlobalImported ? createMemoryStateToken() : source.globalToken

  const records = { ...imported }
  if (isRecord(records.settings)) records.settings = { ...records.settings, memoryStateToken: globalToken }
  if (records.values && affectedCopilotIds.size > 0) {
    records.values = { ...records.values, [TOKENS]: Array.from(copilotTokens, ([id, token]) => ({ id, token })) }
  }
  const final = { ...source, globalToken, copilotTokens }
  return { state: { isGlobalImported, affectedCopilotIds, source, final }, records }
}

/** Prompts that were built from the memory as the backup has it stay good. */
export function translateImportedSessionMemoryState(session: Session, state: ImportedMemoryState): Session {
  const { isGlobalImported, affectedCopilotIds, source, final } = state
  const { copilotId } = session
  const before = effectiveMemoryState(session, source)
  const { token } = effectiveMemoryState(session, final)
  const isReplaced = [
    ...(copilotId ? [affectedCopilotIds.has(copilotId)] : []),
    ...(before.copilotId ? [] : [isGlobalImported]),
  ]
  const translate = (snapshot: SessionPromptContextSnapshot): SessionPromptContextSnapshot => {
    const isKept = isReplaced.every(replaced => !replaced)
    const isFollowed = isReplaced.every(Boolean) && snapshotMatchesEffectiveMemoryState(snapshot, before)
    return isKept || isFollowed ? { ...snapshot, memoryStateToken: token } : snapshot
  }

  const { settings, threads } = session
  const snapshot = settings?.sessionPromptContextSnapshot
  return {
    ...session,
    ...(snapshot && { settings: { ...settings, sessionPromptContextSnapshot: translate(snapshot) } }),
    ...(threads && {
      threads: changeItems(threads, (thread: SessionThread) => {
        const earlier = thread.sessionPromptContextSnapshot
        return earlier ? { ...thread, sessionPromptContextSnapshot: translate(earlier) } : thread
      }),
    }),
  }
}

export interface EffectiveMemoryState {
  /** Absent where the chat shares the global memory. */
  copilotId?: string
  isEnabled: boolean
  token: string
}

export function effectiveMemoryState(
  { copilotId }: Pick<Session, 'copilotId'>,
  state: MemoryState,
): EffectiveMemoryState {
  const copilotToken = copilotId && state.copilotTokens.get(copilotId)
  if (copilotId && state.owners.has(copilotId)) {
    return { copilotId, isEnabled: true, token: combineMemoryStateTokens(copilotToken, '') }
  }
  return { isEnabled: state.isGlobalEnabled, token: combineMemoryStateTokens(copilotToken, state.globalToken) }
}

export function snapshotMatchesEffectiveMemoryState(
  { memoryCopilotId, memoryEnabled = true, memoryStateToken = '' }: SessionPromptContextSnapshot,
  { copilotId, isEnabled, token }: EffectiveMemoryState,
): boolean {
  return memoryCopilotId === copilotId && memoryEnabled === isEnabled && memoryStateToken === token
}

function readState(settings: unknown, values: CopilotMemoryValues): MemoryState {
  const { memoryEnabled, memoryStateToken } = isRecord(settings) ? settings : {}
  return {
    isGlobalEnabled: memoryEnabled !== false,
    globalToken: isMemoryStateToken(memoryStateToken) ? memoryStateToken : '',
    owners: new Set(listCopilots(OWNERS, values[OWNERS])),
    copilotTokens: new Map(parseCopilotMemoryStateTokens(values[TOKENS]).map(({ id, token }) => [id, token])),
  }
}

function listCopilots(key: keyof CopilotMemoryValues, value: unknown): string[] {
  if (key === MEMORIES) return isPlainObject(value) ? Object.keys(value) : []
  if (key === TOKENS) return parseCopilotMemoryStateTokens(value).map(({ id }) => id)
  if (!Array.isArray(value)) return []
  return value.flatMap(owner => (isRecord(owner) && typeof owner.id === 'string' ? [owner.id] : []))
}
