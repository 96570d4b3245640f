import { IconPhotoDown } from '@tabler/icons-react'
import type { MouseEvent } from 'react'
import { useTranslate } from '../../../../locales/translate'
import { AppTooltip } from '../../components/app-tooltip'
import './waiting-picture.css'

interface WaitingPictureProps {
  address: string
  alt?: string
  onWant(): void
}

/** Stands in the place of a picture that nobody has asked for yet, and tells who would be asked. */
export function WaitingPicture({ address, alt, onWant }: WaitingPictureProps) {
  const t = useTranslate()
  const host = URL.parse(address, location.href)?.host ?? ''
  const handleClick = (event: MouseEvent) => {
    event.preventDefault() // It may stand in a link.
    event.stopPropagation()
    onWant()
  }
  return (
    <AppTooltip label={address} multiline maw="min(30rem, 90vw)">
      <button type="button" className="waiting-picture" onClick={handleClick}>
        <IconPhotoDown size={18} aria-hidden className="shrink-0" />
        {alt && <span className="waiting-picture-name">{alt}</span>}
        <span className="waiting-picture-place">{t('Load picture from {{host}}', { host })}</span>
      </button>
    </AppTooltip>
  )
}
