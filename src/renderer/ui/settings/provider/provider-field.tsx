/*
 * Connects text inputs directly to a provider's stored settings. `ProviderField` reads one field
 * and writes it back on each change, with no draft or save step in between. `AddressPreview` reads
 * the same settings, so it follows the typing.
 */
import { PasswordInput, TextInput } from '@mantine/core'
import type { ProviderBaseInfo, ProviderSettings } from '../../../../shared/providers/provider-records'
import { useTranslate } from '../../../locales/translate'
import { useProviderSettings } from '../../../platform/settings/current-settings'
import { previewAddress } from './address-preview'

interface ProviderFieldProps {
  provider: string
  field: 'apiKey' | 'apiHost' | 'apiPath' | 'endpoint' | 'apiVersion' | 'accessKey' | 'secretKey' | 'region'
  label: string
  /** Shown and changed like a value of the user, until there is one. */
  standard?: string
  placeholder?: string
  isSecret?: boolean
  disabled?: boolean
  testId?: string
}

/** One text of a provider's settings, stored as it is typed. */
export function ProviderField({ provider, field, standard = '', isSecret, testId, ...input }: ProviderFieldProps) {
  const t = useTranslate()
  const { providerSettings, setProviderSettings } = useProviderSettings(provider)
  // The value falls back to `standard` only for null or undefined. An emptied field is stored as
  // an empty string and stays empty, rather than filling up again under the cursor.
  const props = {
    ...input,
    className: 'w-full max-w-md',
    dir: 'ltr',
    autoComplete: 'off',
    autoCapitalize: 'off',
    autoCorrect: 'off',
    spellCheck: false,
    'data-testid': testId,
    value: providerSettings?.[field] ?? standard,
    onChange: (event: { currentTarget: { value: string } }) =>
      setProviderSettings({ [field]: event.currentTarget.value } satisfies Partial<ProviderSettings>),
  }
  if (!isSecret) return <TextInput {...props} />
  // Mantine leaves the visibility toggle out of the tab order by default; `tabIndex: 0` makes it
  // reachable by keyboard.
  return (
    <PasswordInput {...props} visibilityToggleButtonProps={{ 'aria-label': t('Show or hide the key'), tabIndex: 0 }} />
  )
}

export function AddressPreview({ provider }: { provider: ProviderBaseInfo }) {
  const t = useTranslate()
  const { providerSettings } = useProviderSettings(provider.id)
  // An empty host or path counts as unset here, unlike in the field: `previewAddress` falls back
  // with `||`, so clearing the host shows the default address.
  const { apiHost, apiPath } = previewAddress(provider, providerSettings)
  return (
    <p className="text-xs text-tint-tertiary">
      {t('{{label}}: {{value}}', { label: t('Preview'), value: apiHost + apiPath })}
    </p>
  )
}
