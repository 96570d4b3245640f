import { IconDownload } from '@tabler/icons-react'
import type { SlideData } from 'photoswipe'
import { useEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import { blobToDataUrl } from '../../../core/images/image-sources'
import { useTranslate } from '../../../locales/translate'
import { toastActions } from '../../../platform/ui-state/toasts'
import { type PictureShow, type ShownPicture, uiStore, useUIStore } from '../../../platform/ui-state/ui-store'
import { useIsTopDialog } from '../components/open-dialogs'
import { useFetchBlob } from '../stored-images/use-blob'
import { downloadPicture } from './download-picture'
import './picture-viewer.css'

/** Shows over the whole window what `setPictureShow` names. */
export function PictureViewer() {
  const shown = useUIStore(ui => ui.pictureShow)
  return shown && <PictureDialog {...shown} />
}

const close = () => uiStore.getState().setPictureShow(null)

function PictureDialog({ picture, gallery = [picture], extraButtons = [] }: PictureShow) {
  const t = useTranslate()
  const viewer = useViewer(gallery, gallery.indexOf(picture))
  useIsTopDialog(true) // Dialogs below leave Escape to this one.
  if (!viewer) return null
  const save = () => {
    const shown = gallery[viewer.getIndex()] ?? picture
    downloadPicture(shown).catch(() => toastActions.add(t('Export failed')))
  }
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
  return createPortal(buttons, viewer.bar)
}

interface Viewer {
  /** The place for more buttons. */
  bar: HTMLElement
  /** Of the picture that people see. */
  getIndex(): number
}

/** Nothing until it is open. */
function useViewer(pictures: readonly ShownPicture[], firstIndex: number): Viewer | undefined {
  const t = useTranslate()
  const fetchBlob = useFetchBlob()
  const [opened, setOpened] = useState<Viewer>()
  // biome-ignore lint/correctness/useExhaustiveDependencies: what it shows never changes while it is open
  useEffect(() => {
    let isWanted = true
    let end = () => {}
    const load = async (picture: ShownPicture | undefined) => {
      if (!picture || 'url' in picture) return measure(picture?.url)
      const blob = await fetchBlob(picture.storageKey)
      return measure(blob === null ? undefined : blobToDataUrl(blob))
    }
    const open = async () => {
      const [{ default: PhotoSwipe }, first] = await Promise.all([import('photoswipe'), load(pictures[firstIndex])])
      const slides: SlideData[] = pictures.map((_, index) => (index === firstIndex ? first : {}))
      if (!isWanted) return
      const viewer = new PhotoSwipe({
        dataSource: slides,
        index: firstIndex,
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
        viewer.ui?.registerElement({
          name: 'more',
          className: 'picture-viewer-more',
          order: 9,
          onInit: bar => setOpened({ bar, getIndex: () => viewer.currIndex }),
        })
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
      for (const [index, picture] of pictures.entries()) {
        if (index === firstIndex) continue
        slides[index] = await load(picture)
        if (!isWanted) return
        viewer.refreshSlideContent(index)
      }
    }
    void open()
    return () => {
      isWanted = false
      end()
    }
  }, [])
  return opened
}

/** The viewer has to know how large a picture is. One that can't be read has no size, and the viewer says so. */
async function measure(src = 'data:,') {
  const image = new Image()
  image.src = src
  await image.decode().catch(() => undefined)
  return { src, width: image.naturalWidth, height: image.naturalHeight }
}
