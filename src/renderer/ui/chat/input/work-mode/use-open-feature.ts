import { useState } from 'react'
import type { Feature } from './features'
import { useDelayed } from './use-delayed'

/** In milliseconds: on its way to a page the pointer crosses other rows, and may leave the panel for a moment. */
const SWITCH_DELAY = 180
const RETURN_DELAY = 300

export interface OpenFeature {
  feature: Feature
  /** Has the focus again when people come back. */
  row: HTMLElement
  /** The focus goes into the page. */
  isEntered: boolean
}

/** Which feature's page is open, as the pointer and the focus ask for it; undefined for none. */
export function useOpenFeature() {
  const [opened, setOpened] = useState<OpenFeature>()
  const { delay, cancel } = useDelayed()
  const open = (next: OpenFeature | undefined) => {
    cancel()
    setOpened(next)
  }
  return {
    opened,
    /** What people press opens at once. */
    open,
    /** Rows under the pointer: only the first one opens at once. */
    preview(next: OpenFeature) {
      if (opened && opened.feature !== next.feature) delay(() => setOpened(next), SWITCH_DELAY)
      else open(next)
    },
    /** Keeps what is open. */
    stay: cancel,
    close: () => open(undefined),
    closeSoon: () => delay(() => setOpened(undefined), RETURN_DELAY),
  }
}
