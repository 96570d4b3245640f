import { useQuery } from '@tanstack/react-query'
import { useEffect, useRef, useState } from 'react'
import type { OAuthAnswer, OAuthProviderInfo } from '../../../../shared/channels/oauth-channels'
import { OAuthCredentialManager, REFRESH_EARLY_MS } from '../../../../shared/models/sign-in/credential-manager'
import {
  hasActiveSignIn,
  mergeSharedOAuthProviderSettings,
  toOAuthProviderId,
} from '../../../../shared/models/sign-in/provider-credentials'
import type { OAuthCredentials } from '../../../../shared/providers/provider-records'
import { RendererOAuthAdapter, signedOut } from '../../../models/dependencies/oauth-adapter'
import { rendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import { getLogger } from '../../../platform/logging/logger'
import { useProviderSettings, useSettingsStore } from '../../../platform/settings/current-settings'
import { mergeProviderSettings } from '../../../platform/settings/provider-settings'

const log = getLogger('oauth')

/** The longest that a timer can wait; one that is told more fires at once. */
const LONGEST_TIMER = 2 ** 31 - 1

/** How far a sign-in has come. */
export type SignInStep =
  | { at: 'rest' }
  /** The browser is open, or about to be. */
  | { at: 'browser' }
  /** People paste a code into the program. It counts once: after a refusal they need another one. */
  | { at: 'code'; instructions: string; isRefused?: boolean }
  /** People type a code into the browser. */
  | { at: 'device'; userCode: string; verificationUri: string }

/** The sign-in that a provider offers, null for none, and nothing until that is known. Two providers may share one. */
export function useOAuthProvider(providerId: string): OAuthProviderInfo | null | undefined {
  const { data } = useQuery({
    queryKey: ['oauth-providers'],
    queryFn: () => platform.getOAuthProviders(),
    staleTime: Number.POSITIVE_INFINITY,
  })
  const oauthId = toOAuthProviderId(providerId)
  return data && (data.find(provider => provider.providerId === oauthId) ?? null)
}

/** Whether a sign-in takes the place of the provider's key, and with it of the host that people have set. */
export function useIsSignedIn(providerId: string): boolean {
  const isOffered = !!useOAuthProvider(providerId)
  const isUsed = useSettingsStore(({ providers }) =>
    hasActiveSignIn(mergeSharedOAuthProviderSettings(providerId, providers)),
  )
  return isOffered && isUsed
}

/** `onFailure` gets the text of a failure, which may be empty. */
export function useOAuth(providerId: string, info: OAuthProviderInfo, onFailure: (text: string) => void) {
  const { providerId: oauthId, flowType } = info
  const { providerSettings, setProviderSettings } = useProviderSettings(providerId)
  const credentials = useProviderSettings(oauthId).providerSettings?.oauth
  const isActive = !!credentials && providerSettings?.activeAuthMode === 'oauth'
  const [step, setStep] = useState<SignInStep>({ at: 'rest' })
  /** Counts on when people give up: what comes of an earlier one counts for nothing. */
  const attempt = useRef(0)
  useRenewal(oauthId, isActive ? credentials : undefined)

  const cancel = () => {
    attempt.current++
    setStep({ at: 'rest' })
    void platform.cancelLogin(oauthId).catch(() => {}) // it may have ended
  }
  const latestCancel = useRef(cancel)
  latestCancel.current = cancel
  useEffect(() => () => latestCancel.current(), [])

  /** Null once people have given up, and after a failure, which is told. */
  async function take<Given>(asked: Promise<OAuthAnswer<Given>>): Promise<Given | null> {
    const current = attempt.current
    const answer = await asked.catch(
      (error: Error): OAuthAnswer<Given> => ({ success: false, error: error.message, isRefusal: false }),
    )
    if (current !== attempt.current) return null
    if (answer.success) return answer
    onFailure(answer.error)
    return null
  }
  /** One write, or the sign-in could be there without being used. */
  const keep = (credentials: OAuthCredentials) =>
    rendererApplication.settings.updateSettings(settings => {
      const kept = mergeProviderSettings(settings, oauthId, { oauth: credentials })
      return mergeProviderSettings({ ...settings, ...kept }, providerId, { activeAuthMode: 'oauth' })
    })

  const signIn = async () => {
    const current = ++attempt.current
    setStep(last => (last.at === 'code' ? last : { at: 'browser' })) // The dialog stays for the next code.
    if (flowType === 'callback') {
      const given = await take(platform.loginWithBrowser(oauthId))
      if (given) keep(given.credentials)
    } else if (flowType === 'code-paste') {
      const given = await take(platform.startLogin(oauthId))
      if (given) {
        setStep({ at: 'code', instructions: given.instructions })
        void platform.openLink(given.authUrl)
        return
      }
    } else {
      const device = await take(platform.startDeviceFlow(oauthId))
      if (device) {
        setStep({ at: 'device', ...device })
        void platform.openLink(device.verificationUri)
        const given = await take(platform.waitForDeviceToken(oauthId))
        if (given) keep(given.credentials)
      }
    }
    if (current === attempt.current) setStep({ at: 'rest' })
  }

  return {
    step,
    hasOAuth: !!credentials,
    isActive,
    signIn,
    cancel,
    async exchangeCode(pasted: string): Promise<void> {
      const given = await take(platform.exchangeLoginCode(oauthId, pasted))
      if (!given) return setStep(last => (last.at === 'code' ? { ...last, isRefused: true } : last))
      keep(given.credentials)
      setStep({ at: 'rest' })
    },
    chooseMode: (activeAuthMode: 'apikey' | 'oauth') => setProviderSettings({ activeAuthMode }),
    logout: () =>
      rendererApplication.settings.updateSettings(settings => {
        const { activeAuthMode } = signedOut(settings.providers?.[providerId])
        const kept = mergeProviderSettings(settings, oauthId, { oauth: undefined })
        return mergeProviderSettings({ ...settings, ...kept }, providerId, { activeAuthMode })
      }),
  }
}

/** Renews the token shortly before its end while the page is open, so that the next message need not wait for that. */
function useRenewal(oauthId: string, credentials: OAuthCredentials | undefined): void {
  useEffect(() => {
    if (credentials?.expiresAt === undefined) return
    const renew = async () => {
      const adapter = new RendererOAuthAdapter(() => rendererApplication.settings, platform)
      try {
        await new OAuthCredentialManager(oauthId, credentials, adapter).getCredential()
      } catch (error) {
        log.warn(`[OAuth] Token refresh failed for ${oauthId}:`, error)
      }
    }
    const delay = credentials.expiresAt - REFRESH_EARLY_MS - Date.now()
    const timer = setTimeout(renew, Math.min(Math.max(delay, 0), LONGEST_TIMER))
    return () => clearTimeout(timer)
  }, [oauthId, credentials])
}
