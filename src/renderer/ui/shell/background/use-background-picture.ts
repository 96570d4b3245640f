// Which picture lies behind the page: that of the chat, or else the one that people chose for all of them.
import { useLocation } from '@tanstack/react-router'
import { useEffect, useRef, useState, useSyncExternalStore } from 'react'
import type { ImageSource } from '../../../../shared/session/session'
import { blobToDataUrl } from '../../../core/images/image-sources'
import { useSessionPart } from '../../../platform/session-cache/use-session-part'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import { sessionStartupRecovery } from '../../../platform/ui-state/session-startup-recovery'
import { useBlob } from '../../render/stored-images/use-blob'
import { getSessionIdFromPathname } from '../sidebar/session-path'
import { toCssPicture } from './picture-address'

/** Whether the page lets a picture show through. It need not have loaded, nor exist. */
export function useHasBackgroundImage(): boolean {
  return useBackgroundSource() !== undefined
}

/** As a value for the style sheet. Nothing while there is none to show. */
export function useBackgroundPicture(): string | undefined {
  const source = useBackgroundSource()
  const stored = useStoredPicture(source?.type === 'storage-key' ? source.storageKey : undefined)
  const address = source?.type === 'url' ? source.url : stored
  return address && toCssPicture(address)
}

function useBackgroundSource(): ImageSource | undefined {
  const path = useLocation({ select: ({ pathname }) => pathname })
  const sessionId = useLoadTarget(getSessionIdFromPathname(path))
  const ofChat = useSessionPart(sessionId, ({ backgroundImage }) => backgroundImage ?? null)
  const ofAll = useSettingsStore(({ backgroundImageKey }) => backgroundImageKey)
  const source = ofChat ?? (ofAll ? { type: 'storage-key' as const, storageKey: ofAll } : undefined)
  // A chat that is still being read says nothing yet: until then the last picture stays, so that nothing flashes.
  const last = useRef(source)
  if (!sessionId || ofChat !== undefined) last.current = source
  return path === '/' || path.startsWith('/session/') ? last.current : undefined
}

/** Nothing for a chat that has failed to open, until people want to try it again. */
function useLoadTarget(sessionId: string | undefined): string | undefined {
  const getTarget = () => (sessionId ? (sessionStartupRecovery.getLoadTarget(sessionId) ?? undefined) : undefined)
  return useSyncExternalStore(sessionStartupRecovery.subscribe, getTarget)
}

/** The address of a picture that the program keeps: a short one, since the style sheet is read again and again. */
function useStoredPicture(storageKey: string | undefined): string | undefined {
  const blob = useBlob(storageKey)
  const [address, setAddress] = useState<string>()
  useEffect(() => {
    if (!blob) {
      if (blob === null || !storageKey) setAddress(undefined)
      return undefined
    }
    let made: string | undefined
    let isWanted = true
    const make = async () => {
      const picture = await (await fetch(blobToDataUrl(blob))).blob()
      if (!isWanted) return
      made = URL.createObjectURL(picture)
      setAddress(made)
    }
    make().catch(() => setAddress(undefined)) // no picture, so there is none to show
    return () => {
      isWanted = false
      if (made) URL.revokeObjectURL(made)
    }
  }, [blob, storageKey])
  return address
}
