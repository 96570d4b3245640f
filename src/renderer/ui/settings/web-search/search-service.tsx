import { addresses } from '../../../../shared/addresses'
import type { WebSearchProvider } from '../../../../shared/settings/settings'
import { getSearchProviders } from '../../../agent/search/web-search'
import type { PlainTextKey } from '../../../locales/text-keys'
import { useTranslate } from '../../../locales/translate'
import { CheckedField } from '../controls/checked-field'
import { changeWebSearch, useWebSearchSettings } from './web-search-settings'

interface Service {
  setting: 'tavilyApiKey' | 'bochaApiKey' | 'queritApiKey' | 'searxngBaseUrl'
  label: PlainTextKey
  placeholder?: PlainTextKey
  /** Where people get a key. Without one the field holds an address. */
  keyPage?: string
}

const SERVICES: Record<Exclude<WebSearchProvider, 'build-in' | 'bing'>, Service> = {
  tavily: {
    setting: 'tavilyApiKey',
    label: 'Tavily API Key',
    keyPage: `${addresses.tavilyKeyPage}?utm_source=parlane`,
  },
  bocha: { setting: 'bochaApiKey', label: 'BoCha API Key', keyPage: addresses.bochaKeyPage },
  querit: {
    setting: 'queritApiKey',
    label: 'Querit API Key',
    placeholder: 'Enter your Querit API Key',
    keyPage: addresses.queritKeyPage,
  },
  searxng: { setting: 'searxngBaseUrl', label: 'SearXNG Instance URL' },
}

/** The key or address that a search service needs, with a search that tells whether it is right. */
export function SearchService({ provider }: { provider: keyof typeof SERVICES }) {
  const t = useTranslate()
  const { setting, label, placeholder, keyPage } = SERVICES[provider]
  const field = {
    label: t(label),
    value: useWebSearchSettings()[setting] ?? '',
    onChange: (value: string) => changeWebSearch({ [setting]: value }),
    ask: search,
  }
  if (keyPage) {
    return (
      <CheckedField
        {...field}
        placeholder={placeholder && t(placeholder)}
        keyPage={{ address: keyPage, label: t('Get API Key') }}
      />
    )
  }
  return (
    <CheckedField
      {...field}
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
