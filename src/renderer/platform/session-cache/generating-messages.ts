import type { Session } from '../../../shared/session/session'
import { findMessagePlace, messageLists, patchMessageList } from '../../core/session/lookup'

/** Keeps the cached text of replies that are still being made: a chat that was stored meanwhile has less of it. */
export function mergeCachedGeneratingMessages(incoming: Session, cached: Session | null | undefined): Session {
  if (!cached) return incoming
  let merged = incoming
  for (const { list } of messageLists(cached)) {
    for (const message of list) {
      if (!message.generating) continue
      const found = findMessagePlace(merged, message.id)
      const stored = found?.list[found.index]
      if (!found || !stored?.generating || stored === message) continue
      merged = { ...merged, ...patchMessageList(merged, found.place, found.list.with(found.index, message)) }
    }
  }
  return merged
}
