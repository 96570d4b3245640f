/*
 * Shows one generated picture with its actions, and copes with pictures that load slowly or not at
 * all. usePicture turns the source into an address and keeps the state; the img element reports
 * back through setSize and fail, and a timer steps in when neither happens. A thumbnail can give
 * the card its shape until the full picture has been measured. View and download wait for the full
 * picture, while use as reference and report don't.
 */
import { ActionIcon, Button, Loader } from '@mantine/core'
import { IconDownload, IconFlag, IconPhotoOff, IconPhotoPlus, IconZoomIn } from '@tabler/icons-react'
import { type CSSProperties, type SyntheticEvent, useEffect, useState } from 'react'
import { GENERATED_IMAGE_LOAD_TIMEOUT_MS } from '../../../core/images/image-creator'
import { blobToDataUrl, isDirectImageSource, isHttpImageSource } from '../../../core/images/image-sources'
import { useTranslate } from '../../../locales/translate'
import { rendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import { runAction } from '../../chat/message/message-actions/run-action'
import { AppTooltip } from '../../render/components/app-tooltip'
import { useBlob } from '../../render/stored-images/use-blob'

interface ResultCardProps {
  /** The address of the picture, or the key of a stored one. */
  source: string
  /** A smaller one, which is there sooner. */
  thumbnail?: string
  onView: () => void
  onUseAsReference: () => void
  onReport: () => void
}

/** In pixels, where there is room. */
const HEIGHT = 600
const NARROWEST = 320
const WIDEST = 840

interface Size {
  width: number
  height: number
}

export function ResultCard({ source, thumbnail, onView, onUseAsReference, onReport }: ResultCardProps) {
  const t = useTranslate()
  const full = usePicture(source)
  const hasThumbnail = thumbnail !== undefined && thumbnail !== source && isHttpImageSource(thumbnail)
  const [thumbnailSize, setThumbnailSize] = useState<Size>()
  // The full picture's measure wins as soon as it is there; until then the thumbnail's proportions
  // hold the space.
  const size = full.size ?? thumbnailSize
  const isUsable = full.state === 'loaded'
  const view = isUsable ? onView : undefined
  // An entry whose onClick is undefined is drawn disabled. The row appears once a size is known or
  // loading has failed, so even a failed picture can be used as a reference.
  const actions = [
    { label: t('View'), icon: IconZoomIn, onClick: view },
    { label: t('Use as Reference'), icon: IconPhotoPlus, onClick: onUseAsReference },
    {
      label: t('Download'),
      icon: IconDownload,
      onClick: isUsable ? runAction(() => save(source, full.address)) : undefined,
    },
  ]
  return (
    <figure className="result-card" data-state={size ? undefined : full.state} style={size && shape(size)}>
      {hasThumbnail && !isUsable && (
        <img
          src={thumbnail}
          alt=""
          data-shown={thumbnailSize !== undefined || undefined}
          onLoad={event => setThumbnailSize(measure(event))}
        />
      )}
      {full.address && full.state !== 'failed' && (
        <button type="button" aria-label={t('View')} tabIndex={-1} disabled={!isUsable} onClick={view}>
          <img
            key={full.attempt}
            src={full.address}
            alt={t('Generated image')}
            decoding="async"
            data-shown={isUsable || undefined}
            onLoad={event => full.setSize(measure(event))}
            onError={full.fail}
          />
        </button>
      )}
      {!size && full.state === 'failed' && <IconPhotoOff size={40} stroke={1.25} className="m-auto" aria-hidden />}
      {!isUsable && (size || full.state === 'failed') && (
        <figcaption className="result-status" role="status">
          {full.state === 'failed' ? t('Image generated, but failed to load') : t('Loading full-size image...')}
          {full.state === 'failed' ? (
            <Button size="compact-xs" variant="default" onClick={full.reload}>
              {t('Reload image')}
            </Button>
          ) : (
            <Loader size={12} color="currentColor" />
          )}
        </figcaption>
      )}
      {(size || full.state === 'failed') && (
        <div className="result-actions">
          <div>
            {actions.map(({ label, icon: Icon, onClick }) => (
              <AppTooltip key={label} label={label}>
                <ActionIcon size={34} radius="xl" aria-label={label} disabled={!onClick} onClick={onClick}>
                  <Icon size={18} />
                </ActionIcon>
              </AppTooltip>
            ))}
          </div>
          <AppTooltip label={t('report')}>
            <ActionIcon size={28} radius="xl" aria-label={t('report')} onClick={onReport}>
              <IconFlag size={14} />
            </ActionIcon>
          </AppTooltip>
        </div>
      )}
    </figure>
  )
}

/** As high as others, unless that would be too narrow or too wide. */
function shape({ width, height }: Size): CSSProperties {
  // 1024 x 1536 gives 400 wide and 600 high. 1920 x 1080 would be 1067 wide, is held at 840, and
  // so becomes 473 high. 500 x 2000 would be 150 wide, is raised to 320, and becomes 1280 high.
  const shown = Math.round(Math.min(WIDEST, Math.max(NARROWEST, (HEIGHT * width) / height)))
  return { '--width': `${shown}px`, '--ratio': `${shown} / ${Math.round((shown * height) / width)}` } as CSSProperties
}

const measure = ({ currentTarget }: SyntheticEvent<HTMLImageElement>): Size => ({
  width: currentTarget.naturalWidth,
  height: currentTarget.naturalHeight,
})

/** A picture on its way to the screen. Nobody waits for it without end, and it can be asked for again. */
function usePicture(source: string) {
  const isDirect = isDirectImageSource(source)
  // A direct source needs no lookup, so useBlob gets undefined. For a stored one, null counts as
  // failed and undefined as still loading.
  const blob = useBlob(isDirect ? undefined : source)
  const [attempt, setAttempt] = useState(0)
  const [size, setSize] = useState<Size>()
  const [hasFailed, setFailed] = useState(false)
  // Size comes first: once a picture has been measured, neither a late error nor a blob that turns
  // null makes it a failed one.
  const state = size ? 'loaded' : hasFailed || blob === null ? 'failed' : 'loading'
  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt has its time
  useEffect(() => {
    if (state !== 'loading') return undefined
    // One limit covers both reading the blob and loading the picture from it, since the state is
    // the same for both.
    const timer = setTimeout(() => setFailed(true), GENERATED_IMAGE_LOAD_TIMEOUT_MS)
    return () => clearTimeout(timer)
  }, [state, attempt])
  return {
    address: isDirect ? source : blob ? blobToDataUrl(blob) : undefined,
    state,
    size,
    setSize,
    attempt,
    fail: () => setFailed(true),
    reload() {
      // The attempt is the img's key and a dependency of the timer's effect, so each try has a new
      // element and its full time.
      setAttempt(attempt + 1)
      setFailed(false)
      // A null blob would hold the state at failed; the reset drops the cached answer under this
      // key and has it fetched again.
      if (!isDirect) void rendererApplication.queryClient.resetQueries({ queryKey: ['blob', source] })
    },
  } as const
}

async function save(source: string, address = source): Promise<void> {
  const name = `image_${Date.now()}`
  // A web picture is exported by its address. Others are handed over as data: the source itself
  // when it is direct, or else the blob's data URL, which is there because download waits for
  // loading.
  if (isHttpImageSource(source)) await platform.exporter.exportByUrl(`${name}.png`, source)
  else await platform.exporter.exportImageFile(name, address)
}
