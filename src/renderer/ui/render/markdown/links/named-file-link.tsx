import { type MouseEvent, type ReactNode, useMemo } from 'react'
import { useTranslate } from '../../../../locales/translate'
import { toastActions } from '../../../../platform/ui-state/toasts'
import { AppTooltip } from '../../components/app-tooltip'
import { useMade } from '../use-made'
import { namedFiles, openNamedFile } from './named-files'

interface NamedFileLinkProps {
  path: string
  sessionId: string
  children?: ReactNode
}

/** A click opens the file, or shows its folder. What is not there, or lies elsewhere, does not look like a link. */
export function NamedFileLink({ path, sessionId, children }: NamedFileLinkProps) {
  const t = useTranslate()
  const file = useMemo(() => ({ paths: [path], sessionId }), [path, sessionId])
  const place = useMade(namedFiles, file)
  if (!place) return <span title={path}>{children}</span>

  const open = async (event: MouseEvent) => {
    event.stopPropagation()
    if (!(await openNamedFile(file))) toastActions.add(t('File no longer available'))
  }
  return (
    <AppTooltip label={place} multiline maw="min(30rem, 90vw)">
      <button type="button" className="named-file-link" onClick={open}>
        {children}
      </button>
    </AppTooltip>
  )
}
