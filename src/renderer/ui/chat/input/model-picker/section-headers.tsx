/*
 * Draws the headings between the picker's sections: a button that folds one provider's models, and
 * a plain line that stays in view above the providers used with a key of one's own. Neither keeps
 * state.
 */
import { IconChevronDown } from '@tabler/icons-react'
import { useTranslate } from '../../../../locales/translate'
import { useLanguage } from '../../../../platform/settings/current-settings'
import { ProviderAvatar } from './provider-avatar'

interface ProviderGroupHeaderProps {
  provider: { id: string; name: string }
  count: number
  /**
   * Held by the caller: a click only calls `onToggle`, and the arrow turns once this value comes
   * back changed.
   */
  isCollapsed: boolean
  onToggle: () => void
  /** Stays at the top of the list while its section scrolls by. */
  isHosted?: boolean
}

export function ProviderGroupHeader(props: ProviderGroupHeaderProps) {
  const { provider, count, isCollapsed, onToggle, isHosted = false } = props
  return (
    <button
      type="button"
      className="model-heading"
      data-hosted={isHosted || undefined}
      aria-expanded={!isCollapsed}
      onClick={onToggle}
    >
      <IconChevronDown
        size={14}
        className={`shrink-0 transition-transform ${isCollapsed ? '-rotate-90 rtl:rotate-90' : ''}`}
      />
      <ProviderAvatar provider={provider.id} providerName={provider.name} size={18} />
      <span dir="auto" className="truncate">
        {provider.name}
      </span>
      <span className="ms-auto text-tint-tertiary">{count}</span>
    </button>
  )
}

/** Above the providers whose models people use with a key of their own. */
export function MoreProvidersHeader() {
  const t = useTranslate()
  const language = useLanguage().toLowerCase()
  // The language is lowercased first, so "zh-Hans" and "zh-CN" both match. "zh-Hant" and "zh-TW"
  // don't, and get "BYOK" like the rest.
  const isSimplifiedChinese = language === 'zh-hans' || language.startsWith('zh-cn')
  return (
    <div className="sticky -top-1.5 z-1 flex items-center justify-between bg-background-raised px-2 py-1.5 text-xs text-tint-tertiary">
      {t('More Providers')}
      <span className="rounded-sm bg-background-hover px-1.5 py-0.5">
        {isSimplifiedChinese ? '自带API KEY' : 'BYOK'}
      </span>
    </div>
  )
}
