import { useState } from 'react'

/**
 * A number for each time that a dialog or panel opens. As the key of what is in it, it keeps one that opens again while
 * it still fades away from going on with what was written or chosen before.
 */
export function useOpeningCount(isOpen: boolean): number {
  const [last, setLast] = useState({ isOpen, count: 0 })
  if (last.isOpen !== isOpen) setLast({ isOpen, count: last.count + Number(isOpen) })
  return last.count
}
