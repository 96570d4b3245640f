/*
 * Edits the key or address of one search service and tries it out. Typing stores the text in the
 * settings at once, and the button then runs a real search through the providers that
 * `getSearchProviders` returns. `useCheck` keeps the verdict and drops it at every edit, so what
 * stands below the field belongs to the text in it.
 */
import { Button, PasswordInput, TextInput } from '@mantine/core'
import { IconExternalLink } from '@tabler/icons-react'
import { useEffect, useRef, useState } from 'react'
import { addresses } from '../../../../shared/addresses'
import type { WebSearchProvider } from '../../../../shared/settings/settings'
import { getSearchProviders } from '../../../agent/search/web-search'
import type { PlainTextKey } from '../../../locales/text-keys'
import { useTranslate } from '../../../locales/translate'
import { platform } from '../../../platform/desktop/platform'
import { changeWebSearch, useWebSearchSettings } from './web-search-settings'

/**
 * What differs between the fields of the services.
 */
interface Service {
  setting: 'tavilyApiKey' | 'bochaApiKey' | 'queritApiKey' | 'searxngBaseUrl'
  label: PlainTextKey
  placeholder?: PlainTextKey
  /** Where people get a key. Without one the field holds an address. */
  keyPage?: string
}

/**
 * The record type demands an entry for every provider except the two excluded ones, so a new
 * provider in the settings does not compile until it has a field here.
 */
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
export function CheckedField({ provider }: { provider: keyof typeof SERVICES }) {
  const t = useTranslate()
  const { setting, label, placeholder, keyPage } = SERVICES[provider]
  // An empty string instead of undefined keeps the input controlled from the first render.
  const value = useWebSearchSettings()[setting] ?? ''
  const { outcome, isChecking, check, forget } = useCheck()
  // Shared by both kinds of input: a password field for keys, a plain one for an address.
  const field = {
    label: t(label),
    className: 'min-w-48 flex-1',
    value,
    error: outcome === 'failure',
    autoComplete: 'off',
    spellCheck: false,
    // Forgets first, so that an answer to the old text can't be shown beside the new one. The text
    // is stored untrimmed; trimming serves only to disable the button, so a single space can't be
    // checked.
    onChange(event: { currentTarget: HTMLInputElement }) {
      forget()
      changeWebSearch({ [setting]: event.currentTarget.value })
    },
  }
  return (
    <section className="flex flex-col items-start gap-2">
      <div className="flex w-full max-w-lg flex-wrap items-end gap-2">
        {keyPage ? (
          <PasswordInput {...field} placeholder={placeholder && t(placeholder)} />
        ) : (
          <TextInput {...field} dir="ltr" placeholder={addresses.searxngExample} />
        )}
        <Button variant="default" disabled={!value.trim()} loading={isChecking} onClick={check}>
          {t('Check')}
        </Button>
      </div>
      {!keyPage && (
        <p className="text-xs text-tint-tertiary">
          {t('The SearXNG instance must enable JSON output format in search settings.')}
        </p>
      )}
      <div role="status" className={outcome === 'success' ? 'text-tint-success' : 'text-tint-error'}>
        {outcome === 'success' && t('Connection successful!')}
        {outcome === 'failure' && (keyPage ? t('API key invalid!') : t('Connection failed!'))}
      </div>
      {keyPage && (
        <Button
          variant="subtle"
          size="compact-sm"
          rightSection={<IconExternalLink size={15} />}
          onClick={() => platform.openLink(keyPage)}
        >
          {t('Get API Key')}
        </Button>
      )}
    </section>
  )
}

/** Searches once with what is entered now. An answer to what has changed since counts for nothing. */
function useCheck() {
  // Undefined means that nothing has been checked since the last edit.
  const [outcome, setOutcome] = useState<'success' | 'failure'>()
  const [isChecking, setChecking] = useState(false)
  // A ref, because replacing the controller needs no new render.
  const running = useRef<AbortController>(undefined)
  // Leaving the page cancels a search that still runs.
  useEffect(() => () => running.current?.abort(), [])

  // Also ends the loading state, since the cancelled check returns without touching it.
  const forget = () => {
    running.current?.abort()
    setOutcome(undefined)
    setChecking(false)
  }
  const check = async () => {
    // At most one check counts: this cancels the one before.
    forget()
    const current = new AbortController()
    running.current = current
    setChecking(true)
    const found = await search(current.signal)
    // `forget` has reset the state by now, and a newer check may be under way whose loader has to
    // stay.
    if (current.signal.aborted) return
    setOutcome(found ? 'success' : 'failure')
    setChecking(false)
  }
  return { outcome, isChecking, check, forget }
}

/** The service itself is asked: what was found with another key would say nothing of this one. */
async function search(signal: AbortSignal): Promise<boolean> {
  // Failures become `false` instead of a rejection, so `check` gets past its await and can stop
  // the loader. A cancelled search may end here too, but its result is dropped there.
  try {
    await Promise.all(getSearchProviders().map(service => service.search('Parlane', signal)))
    return true
  } catch {
    return false // People see that it failed; there is nobody else to tell.
  }
}
