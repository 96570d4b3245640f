import { IconDownload } from '@tabler/icons-react'
import { useEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import { useTranslate } from '../../../locales/translate'
import { toastActions } from '../../../platform/ui-state/toasts'
import { type PictureShow, uiStore, useUIStore } from '../../../platform/ui-state/ui-store'
import { useIsTopDialog } from '../components/open-dialogs'
import { toImageAddress } from '../stored-images/image-in-storage'
import { useBlob } from '../stored-images/use-blob'
import { downloadPicture } from './download-picture'
import './picture-viewer.css'

/** Shows over the whole window what `setPictureShow` names. */
export function PictureViewer() {
  const shown = useUIStore(ui => ui.pictureShow)
  return shown && <PictureDialog {...shown} />
}

const close = () => uiStore.getState().setPictureShow(null)

function PictureDialog({ picture, extraButtons = [] }: PictureShow) {
  const t = useTranslate()
  const blob = useBlob('storageKey' in picture ? picture.storageKey : undefined)
  const bar = useViewer('url' in picture ? picture.url : blob && toImageAddress(blob))
  useIsTopDialog(true) // Dialogs below leave Escape to this one.
  if (!bar) return null
  const save = () => void downloadPicture(picture).catch(() => toastActions.add(t('Export failed')))
  const buttons = (
    <>
      {extraButtons.map(({ icon, onClick }, index) => (
        <button
          // biome-ignore lint/suspicious/noArrayIndexKey: they never change
          key={index}
          type="button"
          className="pswp__button"
          onClick={() => {
            onClick()
            close()
          }}
        >
          {icon}
        </button>
      ))}
      <button type="button" className="pswp__button" aria-label={t('Download')} onClick={save}>
        <IconDownload />
      </button>
    </>
  )
  return createPortal(buttons, bar)
}

/** Gives the place for more buttons. An address that is null leads nowhere; without one the picture is on its way. */
function useViewer(address: string | null | undefined): HTMLElement | undefined {
  const t = useTranslate()
  const [bar, setBar] = useState<HTMLElement>()
  useEffect(() => {
    if (address === undefined) return undefined
    let isWanted = true
    let end = () => {}
    const open = async () => {
      const [{ default: PhotoSwipe }, slide] = await Promise.all([import('photoswipe'), measure(address ?? 'data:,')])
      if (!isWanted) return
      const viewer = new PhotoSwipe({
        dataSource: [slide],
        bgOpacity: 0.85,
        paddingFn: ({ x, y }) => ({ left: x / 20, right: x / 20, top: y / 20, bottom: y / 20 }),
        // A picture that is much higher or wider than the window can be read after one click.
        secondaryZoomLevel: ({ fit, fill }) => Math.max(fill, Math.min(1, fit * 3)),
        maxZoomLevel: 8,
        wheelToZoom: true,
        imageClickAction: 'zoom',
        tapAction: false,
        returnFocus: false,
        // Its own way to fade in would leave Escape without effect until it ends.
        showHideAnimationType: 'none',
        closeTitle: t('Close'),
        zoomTitle: t('Zoom'),
        errorMsg: t('Preview not available'),
      })
      viewer.on('uiRegister', () => {
        viewer.ui?.registerElement({ name: 'more', className: 'picture-viewer-more', order: 9, onInit: setBar })
      })
      // It goes a moment later, but the next key is meant for the page already.
      const focused = document.activeElement
      viewer.on('close', () => {
        if (viewer.element) viewer.element.inert = true
        if (focused instanceof HTMLElement) focused.focus()
      })
      viewer.on('destroy', () => {
        end = () => {}
        close()
      })
      end = () => viewer.destroy()
      viewer.init()
      if (viewer.element) viewer.element.ariaLabel = t('Image')
    }
    void open()
    return () => {
      isWanted = false
      end()
    }
  }, [address, t])
  return bar
}

/** The viewer has to know how large a picture is. One that can't be read has no size, and the viewer says so. */
async function measure(src: string) {
  const image = new Image()
  image.src = src
  await image.decode().catch(() => undefined)
  return { src, width: image.naturalWidth, height: image.naturalHeight }
}
