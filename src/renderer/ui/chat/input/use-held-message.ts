import { useEffect, useEffectEvent, useState } from 'react'
import type { Draft, DraftPicture } from '../../../platform/ui-state/drafts'

interface HeldMessage {
  text: string
  pictures: readonly DraftPicture[]
  needGenerating: boolean
}

/** A message that was sent while its pictures were still being stored goes out as soon as they are there. */
export function useHeldMessage(
  draft: Draft,
  isPreparing: boolean,
  send: (needGenerating: boolean, text: string) => void,
) {
  const [held, setHeld] = useState<HeldMessage>()
  const release = useEffectEvent(({ text, pictures, needGenerating }: HeldMessage) => {
    setHeld(undefined)
    const isThere = ({ id }: DraftPicture) => draft.pictures.some(picture => picture.id === id)
    // Without one of its pictures, or in other words, it waits for people to look at it again.
    if (pictures.every(isThere) && draft.text.startsWith(text)) send(needGenerating, text)
  })
  useEffect(() => {
    if (held && !isPreparing) release(held)
  }, [held, isPreparing])
  return {
    isHeld: held !== undefined,
    hold: (needGenerating: boolean) => setHeld({ text: draft.text, pictures: draft.pictures, needGenerating }),
  }
}
