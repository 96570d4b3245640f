// Which chat is on screen, and how to get to another one.
import { getDefaultStore } from 'jotai'
import { rendererApplication } from '../../platform/application'
import { currentSessionIdAtom } from '../../platform/ui-state/current-session'
import { getCurrentPath, navigate } from '../../platform/ui-state/navigation'

export function switchCurrentSession(sessionId: string): void {
  getDefaultStore().set(currentSessionIdAtom, sessionId)
  navigate(`/session/${encodeURIComponent(sessionId)}`)
}

/** By the place in the list. */
export async function switchToIndex(index: number): Promise<void> {
  const session = (await rendererApplication.sessionQueryBridge.listSessionsMeta())[index]
  if (session) switchCurrentSession(session.id)
}

/** One down the list, or up; from one end to the other. */
export async function switchToNext(isReversed = false): Promise<void> {
  const sessions = await rendererApplication.sessionQueryBridge.listSessionsMeta()
  const currentId = getDefaultStore().get(currentSessionIdAtom)
  const index = sessions.findIndex(({ id }) => id === currentId)
  const next = index < 0 ? sessions[0] : sessions.at((index + (isReversed ? -1 : 1)) % sessions.length)
  if (next) switchCurrentSession(next.id)
}

/** The chat that the address names. */
export function getRouteSessionId(): string | null {
  const segment = getCurrentPath().match(/^\/session\/([^/]+)/)?.[1]
  if (!segment) return null
  try {
    return decodeURIComponent(segment)
  } catch {
    return segment // No chat has such an id, so the screen says that it is gone.
  }
}
