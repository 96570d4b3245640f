/*
 * Lists providers beside the model service as buttons that lead to their settings pages. Custom
 * providers and stored provider settings are read from the store and joined by listOtherProviders,
 * so a change to either draws the list again.
 */
import { useNavigate } from '@tanstack/react-router'
import { useTranslate } from '../../../locales/translate'
import { listOtherProviders } from '../../../models/lists/offered-providers'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import { ProviderAvatar } from '../../chat/input/model-picker/provider-avatar'

/** Leads to the pages of the other providers that are offered or set up, if there are any. */
export function OtherProviders() {
  const t = useTranslate()
  const navigate = useNavigate()
  // Two selectors that each hand out a stored value as it is. One selector that built an object of
  // both would return a new object on each call.
  const customProviders = useSettingsStore(settings => settings.customProviders)
  const stored = useSettingsStore(settings => settings.providers)
  const providers = listOtherProviders({ customProviders, providers: stored })
  // Has to stay below the hooks, since React needs them called in the same order on every render.
  // With no providers the heading goes too.
  if (providers.length === 0) return null
  return (
    <nav aria-label={t('More Providers')} className="flex flex-col gap-2">
      <h3 className="font-semibold">{t('More Providers')}</h3>
      <ul className="grid grid-cols-[repeat(auto-fill,minmax(12rem,1fr))] gap-1">
        {providers.map(({ id, name }) => (
          <li key={id}>
            <button
              type="button"
              className="flex min-h-10 w-full items-center gap-2.5 rounded-md px-2 text-start hover:bg-background-hover"
              onClick={() => void navigate({ to: `/settings/provider/${id}` })}
            >
              <ProviderAvatar provider={id} providerName={name} size={20} />
              <span dir="auto" className="min-w-0 wrap-anywhere">
                {name}
              </span>
            </button>
          </li>
        ))}
      </ul>
    </nav>
  )
}
