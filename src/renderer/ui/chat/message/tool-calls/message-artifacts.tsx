import { Button } from '@mantine/core'
import { IconDeviceFloppy, IconEye, IconPackage } from '@tabler/icons-react'
import { type SyntheticEvent, useEffect, useState } from 'react'
import type { Message, MessageToolCallPart } from '../../../../../shared/session/message'
import { mediaTypeFromExtension } from '../../../../agent/image/media-type'
import { getImageTask } from '../../../../core/agent-texts/image-task'
import { getToolCallParts } from '../../../../core/pauses/tool-call-parts'
import { useImageGenerationRecords } from '../../../../engine/pictures/picture-records'
import { useTranslate } from '../../../../locales/translate'
import { platform } from '../../../../platform/desktop/platform'
import { getLogger } from '../../../../platform/logging/logger'
import { uiStore } from '../../../../platform/ui-state/ui-store'
import { openDialog } from '../../../render/components/dialogs/dialogs'
import '../../../render/components/dialogs/content-viewer'
import '../../artifacts/register-artifact-preview'
import '../../artifacts/register-publish-dialog'
import { FileIcon } from '../attachments/file-icon'
import { FileName } from '../attachments/file-name'
import { getArtifactPath, getLocalFileName, getPreviewKind, isDownloadArtifact } from './artifact-files'
import { MadeImages } from './made-images'

const log = getLogger('tool-calls')

const TEXT_PREVIEW_MAX_BYTES = 2 * 1024 * 1024
const PICTURE_MAX_BYTES = 32 * 1024 * 1024
/** The main process says so when people have closed the dialog without saving. */
const CANCELLED = 'Save dialog cancelled'

/**
 * What a reply hands over, below its answer: its files once it has ended, and pictures from the moment on when they are
 * being made.
 */
export function MessageArtifactsUI({ message, sessionId }: { message: Message; sessionId: string }) {
  const calls = getToolCallParts(message)
  const downloads = message.generating ? [] : calls.filter(isDownloadArtifact)
  const imageCalls = calls.filter(part => getImageTask(part) !== undefined)
  if (downloads.length === 0 && imageCalls.length === 0) return null
  return <Artifacts downloads={downloads} imageCalls={imageCalls} messageId={message.id} sessionId={sessionId} />
}

interface ArtifactsProps {
  downloads: readonly MessageToolCallPart[]
  imageCalls: readonly MessageToolCallPart[]
  messageId: string
  sessionId: string
}

function Artifacts({ downloads, imageCalls, messageId, sessionId }: ArtifactsProps) {
  const t = useTranslate()
  const records = useImageGenerationRecords(imageCalls.map(part => getImageTask(part)?.recordId ?? ''))
  const images = imageCalls.flatMap(({ toolCallId }, index) => {
    const record = records[index] // People may have deleted it.
    return record ? [{ record, toolCallId }] : []
  })
  if (downloads.length === 0 && images.length === 0) return null
  return (
    // biome-ignore lint/a11y/useSemanticElements: there is nothing to fill in, and many messages would have a landmark each
    <div role="group" aria-label={t('Artifacts')} className="flex flex-col gap-2 border-t border-line pt-2 text-sm">
      <p className="flex items-center gap-1.5 font-semibold text-tint-secondary">
        <IconPackage size={16} aria-hidden />
        {t('Artifacts')}
      </p>
      {images.map(({ record, toolCallId }) => (
        <MadeImages key={record.id} record={record} target={{ sessionId, toolCallId }} />
      ))}
      {downloads.map(part => (
        <CreateDownloadUI key={part.toolCallId} part={part} messageId={messageId} sessionId={sessionId} />
      ))}
    </div>
  )
}

interface CreateDownloadProps {
  part: MessageToolCallPart
  messageId: string
  sessionId: string
}

/** One file: a look at it where the program can show it, and a way to save it. */
export function CreateDownloadUI({ part, messageId, sessionId }: CreateDownloadProps) {
  const t = useTranslate()
  const path = getArtifactPath(part)
  const name = getLocalFileName(path) || t('File')
  const kind = getPreviewKind(path)
  const saving = useAttempt(t('File no longer available'))
  const previewing = useAttempt(t('Preview not available'))

  const save = () =>
    saving.run(async () => {
      const saved = await platform.sandboxExportFile({ sandboxPath: path })
      if (!saved.success && saved.error !== CANCELLED) return saved.error
    })
  const preview = () =>
    previewing.run(async () => {
      const read = await platform.sandboxReadFileBytes({ filePath: path, maxBytes: TEXT_PREVIEW_MAX_BYTES })
      if (!read.success) return read.error
      void openDialog('content-viewer', { title: name, content: new TextDecoder().decode(read.bytes) })
    })

  const showPage = () =>
    previewing.run(async () => {
      const served = await platform.sandboxCreateHtmlPreview(path)
      if (!served.success) return served.error
      void openDialog('artifact-preview', {
        htmlCode: '',
        previewUrl: served.url,
        sandboxPath: path,
        // Some services number their calls anew in each reply: the id alone would name the page of another chat.
        uniqueId: `${messageId}-tool-${part.toolCallId}`,
        sessionId,
      })
    })

  return (
    <div className="flex max-w-full flex-col gap-2">
      {kind === 'picture' && <ArtifactPicture path={path} name={name} />}
      <div className="flex flex-wrap items-center gap-2 rounded-md border border-line bg-background-primary px-3 py-2">
        <FileIcon filename={name} className="size-5 shrink-0 text-tint-tertiary" />
        <div title={path} className="min-w-24 flex-1">
          <FileName name={name} />
        </div>
        {(kind === 'text' || kind === 'page') && (
          <Button
            size="compact-sm"
            variant="default"
            leftSection={<IconEye size={14} />}
            loading={previewing.isRunning}
            data-opens-page={kind === 'page' || undefined}
            onClick={kind === 'page' ? showPage : preview}
          >
            {t('Preview')}
          </Button>
        )}
        <Button
          size="compact-sm"
          variant="default"
          leftSection={<IconDeviceFloppy size={14} />}
          disabled={!path}
          loading={saving.isRunning}
          onClick={save}
        >
          {t('Save')}
        </Button>
      </div>
      {[saving.error, previewing.error].filter(Boolean).map(error => (
        <p key={error} role="alert" className="text-xs wrap-anywhere text-tint-error">
          {error}
        </p>
      ))}
    </div>
  )
}

/** Runs what a button does, and keeps the text of its last failure. */
function useAttempt(unexpected: string) {
  const t = useTranslate()
  const [isRunning, setRunning] = useState(false)
  const [error, setError] = useState('')
  const run = async (work: () => Promise<string | undefined>) => {
    setRunning(true)
    setError('')
    try {
      const failure = await work()
      if (failure !== undefined) setError(t.any(failure) || unexpected)
    } catch (thrown) {
      log.error('A file that a model has made is out of reach:', thrown)
      setError(unexpected)
    } finally {
      setRunning(false)
    }
  }
  return { isRunning, error, run }
}

/**
 * The page may load no files, so the main process reads the picture. Nothing cuts it, as a chart has its numbers at the
 * edges.
 */
function ArtifactPicture({ path, name }: { path: string; name: string }) {
  const t = useTranslate()
  const address = useFileAddress(path)
  const [isDamaged, setDamaged] = useState(false)
  if (address === null || isDamaged) return <p className="text-xs text-tint-tertiary">{t('Preview not available')}</p>
  return (
    <button
      type="button"
      className="w-fit max-w-[min(25rem,100%)] enabled:cursor-zoom-in"
      aria-label={t('{{label}}: {{value}}', { label: t('View Image'), value: name })}
      disabled={!address}
      onClick={() => address && uiStore.getState().setPictureShow({ picture: { url: address } })}
    >
      {address && (
        <img className="rounded-md" src={address} alt={name} onLoad={takeOwnWidth} onError={() => setDamaged(true)} />
      )}
    </button>
  )
}

/** A drawing that names no size would get none where the place around it is as wide as what it holds. */
function takeOwnWidth({ currentTarget: image }: SyntheticEvent<HTMLImageElement>): void {
  image.width = image.naturalWidth
}

/** Null when the file can't be read, nothing while it is being read. */
function useFileAddress(path: string): string | null | undefined {
  const [address, setAddress] = useState<string | null>()
  useEffect(() => {
    let isWanted = true
    let made: string | undefined
    const read = async () => {
      const file = await platform.sandboxReadFileBytes({ filePath: path, maxBytes: PICTURE_MAX_BYTES })
      if (!isWanted) return
      if (!file.success) return setAddress(null)
      made = URL.createObjectURL(new Blob([file.bytes as BlobPart], { type: mediaTypeFromExtension(path) }))
      setAddress(made)
    }
    read().catch(error => {
      log.warn('A picture that a model has made can not be read:', error)
      if (isWanted) setAddress(null)
    })
    return () => {
      isWanted = false
      if (made) URL.revokeObjectURL(made)
    }
  }, [path])
  return address
}
