import { addresses } from '../../../../shared/addresses'
import type { WebSearchProvider } from '../../../../shared/settings/settings'
import { getSearchProviders } from '../../../agent/search/web-search'
import type { PlainTextKey } from '../../../locales/text-keys'
import { useTranslate } from '../../../locales/translate'
import { CheckedSetting, type TextSetting } from '../rows/checked-setting'

interface Service {
  setting: TextSetting
  placeholder?: PlainTextKey
  /** Where people get a key. Without one the field holds an address. */
  keyPage?: string
}

const SERVICES: Record<Exclude<WebSearchProvider, 'build-in' | 'bing'>, Service> = {
  tavily: { setting: 'extension.webSearch.tavilyApiKey', keyPage: `${addresses.tavilyKeyPage}?utm_source=parlane` },
  bocha: { setting: 'extension.webSearch.bochaApiKey', keyPage: addresses.bochaKeyPage },
  querit: {
    setting: 'extension.webSearch.queritApiKey',
    placeholder: 'Enter your Querit API Key',
    keyPage: addresses.queritKeyPage,
  },
  searxng: { setting: 'extension.webSearch.searxngBaseUrl' },
}

/** The key or address that a search service needs, with a search that tells whether it is right. */
export function SearchService({ provider }: { provider: keyof typeof SERVICES }) {
  const t = useTranslate()
  const { setting, placeholder, keyPage } = SERVICES[provider]
  if (keyPage) {
    return (
      <CheckedSetting
        setting={setting}
        ask={search}
        placeholder={placeholder && t(placeholder)}
        keyPage={{ address: keyPage, label: t('Get API Key') }}
      />
    )
  }
  return (
    <CheckedSetting
      setting={setting}
      ask={search}
      placeholder={addresses.searxngExample}
      note={t('The SearXNG instance must enable JSON output format in search settings.')}
    />
  )
}

/** The service itself is asked: what was found with another key would say nothing of this one. */
async function search(signal: AbortSignal): Promise<boolean> {
  try {
    await Promise.all(getSearchProviders().map(service => service.search('Parlane', signal)))
    return true
  } catch {
    return false // People see that it failed; there is nobody else to tell.
  }
}
