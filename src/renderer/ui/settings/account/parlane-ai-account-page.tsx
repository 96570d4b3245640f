/*
 * Puts together the page of the hosted service: the account, the service key and the list of
 * models. Whether tokens are stored decides between the login view and the logged-in view, so
 * saving or clearing them swaps the two without any navigation. Key and models stand outside that
 * choice and are shown in both cases.
 */
import { PasswordInput } from '@mantine/core'
import type { ProviderSettings } from '../../../../shared/providers/provider-records'
import { useTranslate } from '../../../locales/translate'
import { HOSTED_PROVIDER_ID, useParlaneAIModels } from '../../../models/hosted/use-parlane-ai-models'
import { rendererApplication } from '../../../platform/application'
import { useLanguage, useProviderSettings, useSettingsStore } from '../../../platform/settings/current-settings'
import { TestId } from '../../test-ids'
import { ModelManagement } from '../models/model-management'
import { AccountPane } from './account-pane'
import { LoggedInView } from './logged-in-view'
import { LoginView } from './login-view'
import { useAuthTokens } from './use-auth-tokens'

/** The account at the hosted service, and which of its models are offered. */
export function ParlaneAIAccountPage() {
  const language = useLanguage()
  const { isLoggedIn, saveAuthTokens, clearAuthTokens } = useAuthTokens()
  return (
    <div className="flex flex-col gap-8">
      <AccountPane isLoggedIn={isLoggedIn}>
        {isLoggedIn ? (
          <LoggedInView clearAuthTokens={clearAuthTokens} />
        ) : (
          <LoginView language={language} saveAuthTokens={saveAuthTokens} />
        )}
      </AccountPane>
      <ServiceKey />
      <HostedModels />
    </div>
  )
}

/** Signing in brings it. Who has one without an account enters it here. */
function ServiceKey() {
  const t = useTranslate()
  // The field writes to the settings on each change. Spaces around the key are trimmed, and an
  // emptied field is stored as undefined; the fallback to an empty text keeps the input controlled
  // when no key is set.
  const serviceKey = useSettingsStore(settings => settings.serviceKey)
  return (
    <PasswordInput
      className="max-w-md"
      label={t('API Key')}
      dir="ltr"
      autoComplete="off"
      spellCheck={false}
      data-testid={TestId.account.serviceKey}
      value={serviceKey ?? ''}
      onChange={event =>
        rendererApplication.settings.updateSettings({ serviceKey: event.currentTarget.value.trim() || undefined })
      }
      visibilityToggleButtonProps={{ 'aria-label': t('Show or hide the key'), tabIndex: 0 }}
    />
  )
}

function HostedModels() {
  const { parlaneAIModels, refetch } = useParlaneAIModels()
  const { setProviderSettings } = useProviderSettings(HOSTED_PROVIDER_ID)
  // Takes the list from the settings that the updater receives, not from the last render, and
  // treats a missing list as empty.
  const changeExcluded = (change: (modelIds: string[]) => string[]) =>
    setProviderSettings(current => ({ excludedModels: change(current?.excludedModels ?? []) }))
  // Models are hidden here, not deleted: adding one takes its id off the exclusion list, removing
  // one puts it at the end. The id is filtered out first so that it can't stand there twice:
  // removing b from [b, a] gives [a, b]. With throwOnError a failed fetch rejects instead of
  // passing for a result.
  return (
    <ModelManagement
      providerId={HOSTED_PROVIDER_ID}
      models={parlaneAIModels}
      fetchModels={async () => (await refetch({ throwOnError: true })).data?.models ?? []}
      addModel={({ modelId }) => changeExcluded(ids => ids.filter(id => id !== modelId))}
      removeModel={modelId => changeExcluded(ids => [...ids.filter(id => id !== modelId), modelId])}
      resetModels={() => setProviderSettings({ models: [], excludedModels: [] } satisfies ProviderSettings)}
    />
  )
}
