/*
 * Draws a line of advice and one button for each entry of PLACES; a press hands the entry's page
 * to settingsNavigation. The entries are fixed and don't depend on what is already set up. Their
 * id picks the avatar and is also the React key, so it has to be unique.
 */
import { Button } from '@mantine/core'
import { ModelProviderEnum } from '../../../../shared/providers/provider-records'
import { useTranslate } from '../../../locales/translate'
import { settingsNavigation } from '../../../platform/ui-state/settings-navigation'
import { ProviderAvatar } from '../../chat/input/model-picker/provider-avatar'

/** Whoever makes pictures, and where people set it up. */
const PLACES = [
  { id: ModelProviderEnum.ParlaneAI, name: 'ParlaneAI', page: '/parlane-ai' },
  { id: ModelProviderEnum.OpenAI, name: 'OpenAI', page: '/provider/openai' },
  { id: ModelProviderEnum.Gemini, name: 'Google Gemini', page: '/provider/gemini' },
]

/** Leads people without a model for pictures to the settings. */
export function ProviderLinks() {
  // Only the advice is translated; the names on the buttons come straight from PLACES.
  const t = useTranslate()
  return (
    <div className="flex flex-col items-center gap-3 p-2 text-center">
      <p className="text-tint-secondary">{t('Select and configure an AI model provider')}</p>
      <div className="flex flex-wrap justify-center gap-2">
        {PLACES.map(({ id, name, page }) => (
          <Button
            key={id}
            variant="default"
            leftSection={<ProviderAvatar provider={id} providerName={name} size={16} />}
            onClick={() => settingsNavigation.navigateToSettings(page)}
          >
            {name}
          </Button>
        ))}
      </div>
    </div>
  )
}
