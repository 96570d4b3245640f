import { Button } from '@mantine/core'
import { useEffect, useRef, useState } from 'react'
import { getLogger } from '../../../platform/logging/logger'
import { settingsNavigation } from '../../../platform/ui-state/settings-navigation'
import { NOTICE_DURATION, toastActions, UNTIL_USED } from '../../../platform/ui-state/toasts'
import { type Toast, useUIStore } from '../../../platform/ui-state/ui-store'
import { layers } from '../../render/theme/layers'

const log = getLogger('toasts')

/** The notices at the window's corner. */
export function Toasts() {
  const toasts = useUIStore(ui => ui.toasts)
  return (
    // Always there: a screen reader speaks what is added to it.
    <div
      role="status"
      className="pointer-events-none fixed end-4 top-16 flex w-80 max-w-[calc(100vw-2rem)] flex-col items-end gap-2"
      style={{ zIndex: layers.notice }}
    >
      {toasts.map(toast => (
        <ToastNotice key={toast.id} toast={toast} />
      ))}
    </div>
  )
}

/**
 * Goes by itself, but not while somebody is at it. One that only tells something also goes with the next click elsewhere:
 * people go on working, and "Undo" is still there. One that has to be used stays until then.
 */
function ToastNotice({ toast }: { toast: Toast }) {
  const { id, content, detail, duration = NOTICE_DURATION, action } = toast
  const isKept = duration === UNTIL_USED
  const hasAction = action !== undefined
  const notice = useRef<HTMLDivElement>(null)
  const [isHeld, hold] = useState(false)
  useEffect(() => {
    if (isHeld || isKept) return
    const timer = setTimeout(() => toastActions.remove(id), duration)
    return () => clearTimeout(timer)
  }, [id, duration, isHeld, isKept])
  useEffect(() => {
    if (hasAction) return
    const close = ({ target }: PointerEvent) => {
      if (!notice.current?.contains(target as Node)) toastActions.remove(id)
    }
    document.addEventListener('pointerdown', close, true)
    return () => document.removeEventListener('pointerdown', close, true)
  }, [id, hasAction])

  const act = async () => {
    if (!isKept) toastActions.remove(id)
    try {
      if (action?.settingsPath !== undefined) settingsNavigation.navigateToSettings(action.settingsPath)
      await action?.onClick?.()
      if (isKept) toastActions.remove(id)
    } catch (error) {
      log.error(`"${action?.label}" failed:`, error)
    }
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: being there is no action
    <div
      ref={notice}
      className="pointer-events-auto flex max-w-full items-center gap-3 rounded-[0.75rem] border border-line bg-background-raised px-4 py-2.5 shadow-md has-[button]:pe-3 transition duration-150 starting:-translate-y-1 starting:opacity-0"
      onPointerEnter={() => hold(true)}
      onPointerLeave={() => hold(false)}
      onFocus={() => hold(true)}
      onBlur={() => hold(false)}
    >
      <div className="-my-1 max-h-40 min-w-0 overflow-y-auto py-1 wrap-anywhere">
        <p className="first-letter:uppercase">{content}</p>
        {detail && (
          <p dir="auto" className="pt-1 text-tint-secondary">
            {detail}
          </p>
        )}
      </div>
      {action && (
        <Button size="compact-sm" variant="light" className="shrink-0" onClick={act}>
          {action.label}
        </Button>
      )}
    </div>
  )
}
