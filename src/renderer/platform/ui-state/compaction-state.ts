import { omit } from 'es-toolkit'
import { atom, getDefaultStore, useAtomValue } from 'jotai'
import { useMemo } from 'react'

/** How far the summary of a chat's older messages has come. */
export interface CompactionUIState {
  status: 'idle' | 'running' | 'completed' | 'failed'
  error: string | null
  /** The summary as far as it has arrived. */
  streamingText: string
  summaryMessageId: string | null
  /** What people asked for in their own words, to try it again after a failure. */
  prompt?: string
}

const IDLE: CompactionUIState = { status: 'idle', error: null, streamingText: '', summaryMessageId: null }

/** By chat id. */
export const compactionUIStateMapAtom = atom<Readonly<Record<string, CompactionUIState>>>({})

export function getCompactionUIState(sessionId: string): CompactionUIState {
  return getDefaultStore().get(compactionUIStateMapAtom)[sessionId] ?? IDLE
}

export function useCompactionUIState(sessionId: string): CompactionUIState {
  const state = useMemo(() => atom(get => get(compactionUIStateMapAtom)[sessionId] ?? IDLE), [sessionId])
  return useAtomValue(state)
}

/** Draws nothing again while the summary grows. */
export function useIsCompacting(sessionId: string | undefined): boolean {
  const isCompacting = useMemo(
    () => atom(get => sessionId !== undefined && get(compactionUIStateMapAtom)[sessionId]?.status === 'running'),
    [sessionId],
  )
  return useAtomValue(isCompacting)
}

export function setCompactionUIState(sessionId: string, state: Partial<CompactionUIState>): void {
  getDefaultStore().set(compactionUIStateMapAtom, map => ({
    ...map,
    [sessionId]: { ...(map[sessionId] ?? IDLE), ...state },
  }))
}

/** For chats that are deleted. */
export function dropCompactionUIState(sessionId: string): void {
  getDefaultStore().set(compactionUIStateMapAtom, map => omit(map, [sessionId]))
}
