import { type RefObject, useEffect, useEffectEvent, useRef } from 'react'
import type { Message } from '../../../../shared/session/message'
import { rendererApplication } from '../../../platform/application'
import { hasVisibleDialog, isEditableElement } from '../../../platform/ui-state/message-input'

/** The end of a long reply is drawn a moment after it has arrived, in milliseconds. */
const DRAWN_AFTER = 300

/**
 * Where people want that, the page with which a reply has ended opens before their eyes, as by a click on its "Preview".
 * Whoever writes is left alone.
 */
export function useAutoPreview(
  message: RefObject<Element | null>,
  { generating = false, finishReason }: Message,
): void {
  const wasGenerating = useRef(generating)
  const open = useEffectEvent(() => {
    const { autoPreviewArtifacts } = rendererApplication.settings.getSettings()
    if (!autoPreviewArtifacts || finishReason !== 'stop' || document.hidden || hasVisibleDialog() || isWriting()) return
    const buttons = message.current?.querySelectorAll<HTMLElement>('[data-opens-page]') ?? []
    Array.from(buttons).at(-1)?.click()
  })
  useEffect(() => {
    const hasEnded = wasGenerating.current && !generating
    wasGenerating.current = generating
    if (!hasEnded) return
    const timer = setTimeout(() => open(), DRAWN_AFTER)
    return () => clearTimeout(timer)
  }, [generating])
}

/** The message box has the focus most of the time, also when nobody writes in it. */
function isWriting(): boolean {
  const { activeElement } = document
  if (!activeElement || !isEditableElement(activeElement)) return false
  return !('value' in activeElement) || activeElement.value !== ''
}
