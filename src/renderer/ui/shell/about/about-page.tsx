import { useTranslate } from '../../../locales/translate'
import { Page } from '../../render/frame/page'
import { useVersion } from '../shortcuts/use-version'

/** Stands in until there is more to tell. */
export function AboutPage() {
  const t = useTranslate()
  const { version } = useVersion()
  return (
    <Page title={t('About')}>
      <div className="flex min-h-full flex-col items-center justify-center gap-1 p-6 text-center">
        <p className="text-lg font-semibold">Orvenna Parlane</p>
        <p className="min-h-5 text-tint-tertiary">{version}</p>
      </div>
    </Page>
  )
}
