/*
 * Shows the choice of search provider and whatever that choice calls for. The stored provider
 * decides everything below the first rows: which tools are marked as available, whether a note or
 * a field for a key or address appears, and whether Querit's own options follow.
 */
import { IconCheck, IconX } from '@tabler/icons-react'
import { PROVIDERS_WITH_PARSE_LINK } from '../../../core/settings/web-search-setup'
import { useTranslate } from '../../../locales/translate'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import { SettingRows } from '../rows/setting-rows'
import { SearchService } from './search-service'

/** What searches the web for models, and what it needs for that. */
export function WebSearch() {
  const t = useTranslate()
  const { provider } = useSettingsStore(({ extension }) => extension.webSearch)
  // The two comparisons before `SearchService` also narrow the type to the providers it accepts.
  // Its `key` makes React build it anew for another provider, so no state of one service's field
  // carries over to the next.
  return (
    <div className="flex flex-col gap-6">
      <h2 className="text-xl font-semibold">{t('Web Search')}</h2>
      <SettingRows page="Web Search" />
      <section className="flex flex-col gap-1">
        <h3 className="text-xs text-tint-tertiary">{t('Provided tools')}</h3>
        <ul>
          <Tool name={t('Web Search')} isAvailable />
          <Tool name={t('Read Webpage')} isAvailable={PROVIDERS_WITH_PARSE_LINK.has(provider)} />
        </ul>
      </section>
      {provider === 'bing' && (
        <p className="text-tint-secondary">
          {t(
            'Bing Search is provided for free use, but it may have limitations and is subject to change by Microsoft.',
          )}
        </p>
      )}
      {provider !== 'bing' && provider !== 'build-in' && <SearchService key={provider} provider={provider} />}
      {provider === 'querit' && <SettingRows page="Web Search" section="Querit Search Options" />}
    </div>
  )
}

/**
 * The icon is the sole sign of availability besides the color, so it carries a label for screen
 * readers.
 */
function Tool({ name, isAvailable }: { name: string; isAvailable: boolean }) {
  const t = useTranslate()
  const Icon = isAvailable ? IconCheck : IconX
  return (
    <li className={`flex items-center gap-2 py-0.5 ${isAvailable ? '' : 'text-tint-tertiary'}`}>
      <Icon
        size={16}
        role="img"
        aria-label={isAvailable ? t('Available') : t('Unavailable')}
        className={isAvailable ? 'text-tint-success' : undefined}
      />
      {name}
    </li>
  )
}
