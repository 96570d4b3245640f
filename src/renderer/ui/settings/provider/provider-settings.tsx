/*
 * Draws the settings page of one provider, found by its id together with the custom providers in
 * the settings store. Edits to a custom provider go straight to that store without a draft, and
 * the page's subscription brings them back as a new provider record for the whole page. Which
 * credential and address fields appear depends on the provider's id, on whether it is custom and
 * on whether a sign-in is in use. A sign-in locks the key and the host but leaves them in view.
 */
import { ActionIcon, Button, Switch, TextInput } from '@mantine/core'
import { IconExternalLink, IconTrash } from '@tabler/icons-react'
import { useNavigate } from '@tanstack/react-router'
import { findProvider } from '../../../../shared/models/registry/model-settings'
import type {
  CustomProviderBaseInfo,
  ModelProviderType,
  ProviderBaseInfo,
} from '../../../../shared/providers/provider-records'
import { useTranslate } from '../../../locales/translate'
import { rendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import { useLanguage, useProviderSettings, useSettingsStore } from '../../../platform/settings/current-settings'
import { ProviderAvatar } from '../../chat/input/model-picker/provider-avatar'
import { AdaptiveSelect } from '../../render/components/adaptive-select'
import { PopoverConfirm } from '../../render/components/popover-confirm'
import { getHelpPage } from '../../render/error-notices/help-pages'
import { TestId } from '../../test-ids'
import { hasOwnHost, previewAddress } from './address-preview'
import { ConnectionCheck } from './connection-check'
import { AddressPreview, ProviderField } from './provider-field'
import { ProviderModels } from './provider-models'
import { OAUTH_ONLY_PROVIDERS, ProviderSignIn } from './provider-sign-in'
import { useIsSignedIn } from './use-oauth'

/** Where people set up one provider: its credential, its address and its models. */
export function ProviderSettings({ providerId }: { providerId: string }) {
  const t = useTranslate()
  // This subscription redraws the page when the list of custom providers changes. Without it the
  // name field, whose value comes from the stored record, would not show what is typed.
  const customProviders = useSettingsStore(settings => settings.customProviders)
  const provider = findProvider(providerId, { customProviders })
  // A deleted custom provider also ends up here for as long as the page is still shown, since its
  // id is no longer in the list. The hooks stand above this return because React needs them to run
  // in the same order on every render.
  if (!provider) return <p>{t('Provider not found')}</p>
  return (
    <div className="flex flex-col gap-6">
      <Header provider={provider} />
      {isCustom(provider) && <CustomProviderFields provider={provider} />}
      {provider.description && <p className="text-tint-secondary">{t.any(provider.description)}</p>}
      <Access provider={provider} />
      <ProviderModels provider={provider} />
    </div>
  )
}

/**
 * Compares with true, so a record that lacks the flag counts as not custom. As a type guard it
 * also gives the callers the narrower record, which CustomProviderFields needs for its `type`.
 */
const isCustom = (provider: ProviderBaseInfo): provider is CustomProviderBaseInfo => provider.isCustom === true

/**
 * A custom provider's name is shown exactly as people wrote it, while other names go through the
 * translation. Deletion is offered for custom providers alone, because it works by taking a record
 * out of `customProviders`, where the others have none.
 */
function Header({ provider }: { provider: ProviderBaseInfo }) {
  const t = useTranslate()
  const navigate = useNavigate()
  const { id, name, urls } = provider
  const website = urls?.website
  // Filters the list that the updater hands over, not the one from the last render, so a change
  // made in between is kept. A list that was never stored counts as empty.
  const remove = () => {
    rendererApplication.settings.updateSettings(({ customProviders = [] }) => ({
      customProviders: customProviders.filter(other => other.id !== id),
    }))
    // Replaces the history entry, so that going back does not lead to the page of a provider that
    // is gone.
    void navigate({ to: '/settings/provider', replace: true })
  }
  return (
    <header className="flex items-center gap-2">
      <ProviderAvatar provider={id} providerName={name} size={24} />
      <h2 dir="auto" className="min-w-0 text-xl font-semibold wrap-anywhere">
        {isCustom(provider) ? name : t.any(name)}
      </h2>
      {website && (
        <ActionIcon
          aria-label={t('{{label}}: {{value}}', { label: t('Open in Browser'), value: name })}
          onClick={() => platform.openLink(website)}
        >
          <IconExternalLink size={18} />
        </ActionIcon>
      )}
      {isCustom(provider) && (
        <PopoverConfirm
          title={t('Confirm to delete this custom provider?')}
          confirmButtonColor="parlane-error"
          onConfirm={remove}
        >
          <ActionIcon aria-label={t('Delete')} data-testid={TestId.settings.providerDelete}>
            <IconTrash size={18} />
          </ActionIcon>
        </PopoverConfirm>
      )}
    </header>
  )
}

/**
 * Both inputs show the stored record and hold no state of their own, so each keystroke in the name
 * is written at once. The name is passed on as typed, without trimming and even when empty.
 */
function CustomProviderFields({ provider: { id, name, type } }: { provider: CustomProviderBaseInfo }) {
  const t = useTranslate()
  const hasGuide = useLanguage() === 'zh-Hans' // the only language of that page
  // Lays the given fields over the record with this id and leaves the others as they are: with ids
  // a and b, a change of name on b's page returns a untouched and b with its new name and old
  // type. If the id is no longer in the list nothing is added, so a late edit can't bring back a
  // deleted provider.
  const change = (fields: Partial<CustomProviderBaseInfo>) =>
    rendererApplication.settings.updateSettings(({ customProviders = [] }) => ({
      customProviders: customProviders.map(other => (other.id === id ? { ...other, ...fields } : other)),
    }))
  // The select's answer is looked up in this list again, which turns it back into a
  // ModelProviderType without a cast. An answer that matches no entry, null included, keeps the
  // current type.
  const modes: { value: ModelProviderType; label: string }[] = [
    { value: 'openai', label: t('OpenAI API Compatible') },
    { value: 'openai-responses', label: t('OpenAI Responses API Compatible') },
    { value: 'claude', label: t('Claude API Compatible') },
    { value: 'gemini', label: t('Google Gemini API Compatible') },
  ]
  return (
    <>
      {hasGuide && (
        <Button
          variant="subtle"
          size="compact-sm"
          className="self-start"
          rightSection={<IconExternalLink size={15} />}
          onClick={() => platform.openLink(getHelpPage('custom_provider', 'settings'))}
        >
          {t('Setup guide')}
        </Button>
      )}
      <TextInput
        label={t('Name')}
        dir="auto"
        className="max-w-md"
        data-testid={TestId.settings.providerName}
        value={name}
        onChange={event => change({ name: event.currentTarget.value })}
      />
      <AdaptiveSelect
        label={t('API Mode')}
        className="max-w-md"
        data={modes}
        allowDeselect={false}
        data-testid={TestId.settings.providerApiMode}
        value={type}
        onChange={value => change({ type: modes.find(mode => mode.value === value)?.value ?? type })}
      />
    </>
  )
}

/** They are asked without a key: servers of one's own, AWS with its two, and one to which people sign in. */
const WITHOUT_KEY = ['ollama', 'lm-studio', 'bedrock', ...OAUTH_ONLY_PROVIDERS]

/**
 * Each block has its own condition, and several can apply. Azure gets the key row plus its
 * endpoint and version; a custom provider gets the key row and the network switch. Bedrock skips
 * the key row, and with it the connection check there, so its own block brings another one. A new
 * id in WITHOUT_KEY loses the check in the same way.
 */
function Access({ provider }: { provider: ProviderBaseInfo }) {
  const t = useTranslate()
  const { id, defaultSettings } = provider
  // False while the list of offered sign-ins is still loading, and when a stored sign-in is not
  // offered here. In both cases the key and the host stay editable.
  const isSignedIn = useIsSignedIn(id)
  // Tells people why a field is locked: "API Key" becomes "API Key (Using OAuth)". It belongs on
  // the fields that `isSignedIn` disables, so the two should change together.
  const nameUnlessSignedIn = (name: string) => (isSignedIn ? `${name} (${t('Using OAuth')})` : name)
  return (
    <>
      <ProviderSignIn providerId={id} />
      {!WITHOUT_KEY.includes(id) && (
        <div className="flex flex-wrap items-end gap-2">
          <ProviderField
            provider={id}
            field="apiKey"
            isSecret
            disabled={isSignedIn}
            label={nameUnlessSignedIn(t('API Key'))}
            testId={TestId.settings.providerApiKey}
          />
          <ConnectionCheck provider={provider} />
        </div>
      )}
      {hasOwnHost(provider) && (
        <div className="flex flex-col gap-3">
          <ProviderField
            provider={id}
            field="apiHost"
            standard={isCustom(provider) ? undefined : defaultSettings?.apiHost}
            placeholder={defaultSettings?.apiHost}
            disabled={isSignedIn}
            label={nameUnlessSignedIn(t('API Host'))}
            testId={TestId.settings.providerApiHost}
          />
          {isCustom(provider) && (
            <ProviderField
              provider={id}
              field="apiPath"
              placeholder={previewAddress(provider, undefined).apiPath}
              label={t('API Path')}
              testId={TestId.settings.providerApiPath}
            />
          )}
          <AddressPreview provider={provider} />
        </div>
      )}
      {(isCustom(provider) || id === 'ollama') && <NetworkCompatibility provider={id} />}
      {id === 'azure' && (
        <div className="flex flex-col gap-3">
          <ProviderField
            provider={id}
            field="endpoint"
            placeholder={defaultSettings?.endpoint}
            label={t('Azure Endpoint')}
            testId={TestId.settings.providerAzureEndpoint}
          />
          <AddressPreview provider={provider} />
          <ProviderField
            provider={id}
            field="apiVersion"
            placeholder={defaultSettings?.apiVersion}
            label={t('Azure API Version')}
            testId={TestId.settings.providerAzureApiVersion}
          />
        </div>
      )}
      {id === 'bedrock' && (
        <div className="flex flex-col items-start gap-3 *:w-full">
          <ProviderField provider={id} field="accessKey" isSecret placeholder="AKIA…" label={t('AWS Access Key ID')} />
          <ProviderField provider={id} field="secretKey" isSecret label={t('AWS Secret Access Key')} />
          <ProviderField provider={id} field="region" placeholder={defaultSettings?.region} label={t('AWS Region')} />
          <ConnectionCheck provider={provider} />
        </div>
      )}
    </>
  )
}

function NetworkCompatibility({ provider }: { provider: string }) {
  const t = useTranslate()
  // Reads and writes under the provider's own id, so the switch of one provider leaves the others
  // alone.
  const { providerSettings, setProviderSettings } = useProviderSettings(provider)
  // A setting never stored counts as off. The fallback also keeps the switch controlled from the
  // first render, since React treats an undefined `checked` as uncontrolled.
  return (
    <Switch
      label={t('Improve Network Compatibility')}
      description={t('Only enable this when necessary, as it may reduce connection speed.')}
      checked={providerSettings?.useProxy ?? false}
      onChange={event => setProviderSettings({ useProxy: event.currentTarget.checked })}
    />
  )
}
