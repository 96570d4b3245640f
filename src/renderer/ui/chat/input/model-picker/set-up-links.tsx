/*
 * Offers a way to the settings when the picker has nothing to list: one general button, or with a
 * filter one button for each provider that could supply such models.
 */
import { Button } from '@mantine/core'
import { getSystemProviders } from '../../../../../shared/providers/registry'
import { useTranslate } from '../../../../locales/translate'
import { filterModelsForSelector, type ModelFilter } from '../../../../models/lists/model-search'
import { settingsNavigation } from '../../../../platform/ui-state/settings-navigation'
import { ProviderAvatar } from './provider-avatar'

interface SetUpLinksProps {
  /** For a kind of model that few providers have: these are named. */
  modelFilter?: ModelFilter
  onLeave: () => void
}

/** Leads from an empty list to where people get models. */
export function SetUpLinks({ modelFilter, onLeave }: SetUpLinksProps) {
  const t = useTranslate()
  // Closes the picker before the settings open, so it isn't left standing over them.
  const goTo = (page: string) => {
    onLeave()
    settingsNavigation.navigateToSettings(page)
  }
  if (!modelFilter) {
    return (
      <Button size="compact-sm" variant="default" onClick={() => goTo('/provider')}>
        {t('Click here to set up')}
      </Button>
    )
  }
  // Looks at the models a provider has by default, not at those people have saved. A provider
  // without defaults counts as an empty list and gets no button.
  const providers = getSystemProviders().filter(
    ({ id, defaultSettings }) => filterModelsForSelector(defaultSettings?.models ?? [], modelFilter, id).length > 0,
  )
  return (
    <div className="flex flex-wrap justify-center gap-2">
      {providers.map(({ id, name }) => (
        <Button
          key={id}
          size="compact-sm"
          variant="default"
          leftSection={<ProviderAvatar provider={id} providerName={name} size={14} />}
          onClick={() => goTo(`/provider/${id}`)}
        >
          {name}
        </Button>
      ))}
    </div>
  )
}
