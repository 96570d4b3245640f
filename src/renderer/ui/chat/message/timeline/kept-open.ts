// What people have opened and closed in replies. It outlives the rows, which go when people scroll on or a reply ends.
import { useState } from 'react'

/** By message, and in it by what was opened. */
const choices = new Map<string, Map<string, boolean>>()

/** Opens and closes as people want it. The last function does so for the program, whose choice is not kept. */
export function useKeptOpen(messageId: string, id: string, opensByItself: boolean) {
  const [isOpen, setOpen] = useState(() => findChoice(messageId, id) ?? opensByItself)
  const choose = (isOpen: boolean) => {
    const ofMessage = choices.get(messageId) ?? new Map<string, boolean>()
    choices.set(messageId, ofMessage.set(id, isOpen))
    setOpen(isOpen)
  }
  return [isOpen, choose, setOpen] as const
}

export const findChoice = (messageId: string, id: string) => choices.get(messageId)?.get(id)

/** People are reading something in it. */
export const hasOpened = (messageId: string) => [...(choices.get(messageId)?.values() ?? [])].includes(true)
