import { useState, useSyncExternalStore } from 'react'
import type { DraftFile, DraftPicture } from '../../../platform/ui-state/draft-files'
import { type Draft, getDraft } from '../../../platform/ui-state/drafts'

interface MessageDraft {
  draft: Draft
  /** Blanks alone are no text. */
  hasText: boolean
  pictures: readonly DraftPicture[]
  files: readonly DraftFile[]
  isPreparing: boolean
  isSubmitting: boolean
}

/** A chat's draft, and what a box shows of it. Writing on changes none of that, so no key press draws anything. */
export function useMessageDraft(chatId: string): MessageDraft {
  // Stays when the draft moves to another chat: until the screen changes, people write on here.
  const [draft] = useState(() => getDraft(chatId))
  return {
    draft,
    hasText: useSyncExternalStore(draft.subscribe, () => /\S/.test(draft.text)),
    pictures: useSyncExternalStore(draft.subscribe, () => draft.pictures),
    files: useSyncExternalStore(draft.subscribe, () => draft.files),
    isPreparing: useSyncExternalStore(draft.subscribe, () => draft.isPreparing),
    isSubmitting: useSyncExternalStore(draft.subscribe, () => draft.isSubmitting),
  }
}
