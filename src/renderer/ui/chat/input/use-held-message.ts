import { useEffect, useEffectEvent, useState } from 'react'
import type { Draft } from '../../../platform/ui-state/drafts'

interface HeldMessage {
  text: string
  attachments: readonly string[]
  needGenerating: boolean
}

/** A message that was sent while its pictures and files were still being prepared goes out as soon as they are there. */
export function useHeldMessage(
  draft: Draft,
  isPreparing: boolean,
  send: (needGenerating: boolean, text: string) => void,
) {
  const [held, setHeld] = useState<HeldMessage>()
  const release = useEffectEvent(({ text, attachments, needGenerating }: HeldMessage) => {
    setHeld(undefined)
    const present = new Set(listAttachments(draft))
    // Without one of its attachments, or in other words, it waits for people to look at it again.
    if (attachments.every(id => present.has(id)) && draft.text.startsWith(text)) send(needGenerating, text)
  })
  useEffect(() => {
    if (held && !isPreparing) release(held)
  }, [held, isPreparing])
  return {
    isHeld: held !== undefined,
    hold: (needGenerating: boolean) =>
      setHeld({ text: draft.text, attachments: listAttachments(draft), needGenerating }),
  }
}

const listAttachments = ({ pictures, files }: Draft) => [
  ...pictures.map(({ id }) => id),
  ...files.map(({ key }) => key),
]
