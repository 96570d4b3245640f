// Which picture lies behind the page: that of the chat, or else the one that people chose for all of them.
import { useLocation } from '@tanstack/react-router'
import { useMemo, useRef, useSyncExternalStore } from 'react'
import type { ImageSource } from '../../../../shared/session/session'
import { blobToDataUrl } from '../../../core/images/image-sources'
import { useSessionPart } from '../../../platform/session-cache/use-session-part'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import { sessionStartupRecovery } from '../../../platform/ui-state/session-startup-recovery'
import { useBlob } from '../../render/stored-images/use-blob'
import { getSessionIdFromPathname } from '../sidebar/session-path'
import { isPictureAddress } from './picture-address'

/** Whether the page lets a picture show through. It need not have loaded, nor exist. */
export function useHasBackgroundImage(): boolean {
  return useBackgroundSource() !== undefined
}

/** Where the picture can be read. Nothing while there is none, or for an address that could be more than a picture. */
export function useBackgroundAddress(): string | undefined {
  const source = useBackgroundSource()
  const blob = useBlob(source?.type === 'storage-key' ? source.storageKey : undefined)
  const stored = useMemo(() => (blob ? blobToDataUrl(blob) : undefined), [blob])
  const address = source?.type === 'url' ? source.url : stored
  return address && isPictureAddress(address) ? address : undefined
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
