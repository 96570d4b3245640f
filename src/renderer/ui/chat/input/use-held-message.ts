import { useLayoutEffect, useRef, useSyncExternalStore } from 'react'
import type { Draft } from '../../../platform/ui-state/drafts'

/**
 * A message that was sent while its pictures and files were still being prepared goes out as soon as they are there, also
 * when people have gone to another chat meanwhile.
 */
export function useHeldMessage(
  draft: Draft,
  send: (needGenerating: boolean, text: string, isConfirmed: boolean) => void,
) {
  const latest = useRef(send)
  useLayoutEffect(() => {
    latest.current = send
  })
  const hold = (needGenerating: boolean, text = draft.text, isConfirmed = false) => {
    const attachments = listAttachments(draft)
    draft.hold(() => {
      const present = new Set(listAttachments(draft))
      const hasFailed = draft.files.some(({ status }) => status === 'error')
      // Without one of its attachments, or in other words, it waits for people to look at it again.
      if (hasFailed || !attachments.every(id => present.has(id)) || !draft.text.startsWith(text)) return
      latest.current(needGenerating, text, isConfirmed)
    })
  }
  return { isHeld: useSyncExternalStore(draft.subscribe, () => draft.isHeld), hold }
}

const listAttachments = ({ pictures, files }: Draft) => [
  ...pictures.map(({ id }) => id),
  ...files.map(({ key }) => key),
]
