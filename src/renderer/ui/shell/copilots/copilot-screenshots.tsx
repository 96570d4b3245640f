/*
 * Renders the screenshots of a copilot as square buttons in a row that wraps, and a click hands
 * the picture with its whole gallery to the UI store.
 */
import type { ImageSource } from '../../../../shared/session/session'
import { useTranslate } from '../../../locales/translate'
import { uiStore } from '../../../platform/ui-state/ui-store'
import { PictureFromSource } from '../../render/stored-images/picture-from-source'

/** Small ones in a row; a click shows them all in large. */
export function CopilotScreenshots({ name, screenshots }: { name: string; screenshots: readonly ImageSource[] }) {
  const t = useTranslate()
  const show = (index: number) => {
    // An index outside of the list gives undefined, and then nothing opens.
    const picture = screenshots[index]
    if (picture) uiStore.getState().setPictureShow({ picture, gallery: screenshots })
  }
  // The position is the key, and counted from one it also tells the buttons apart for screen
  // readers: the second picture of Poet is labelled with 'Poet 2'.
  return (
    <ul className="flex flex-wrap gap-2">
      {screenshots.map((source, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they never change
        <li key={index}>
          <button
            type="button"
            aria-label={t('{{label}}: {{value}}', { label: t('View Image'), value: `${name} ${index + 1}` })}
            className="block size-24 overflow-hidden rounded-md border border-line"
            onClick={() => show(index)}
          >
            <PictureFromSource source={source} className="size-full object-cover" />
          </button>
        </li>
      ))}
    </ul>
  )
}
