/*
 * Draws one wide button whose picture and target both come from HOSTED_PROVIDER_ID, so the two
 * can't drift apart.
 */
import { IconChevronRight } from '@tabler/icons-react'
import { useNavigate } from '@tanstack/react-router'
import { useTranslate } from '../../../locales/translate'
import { HOSTED_PROVIDER_ID } from '../../../models/hosted/use-parlane-ai-models'
import { ProviderAvatar } from '../../chat/input/model-picker/provider-avatar'
import { useAuthTokens } from './use-auth-tokens'

/** Leads to the hosted service, which has no entry in the list of sections. */
export function AccountLink() {
  const t = useTranslate()
  const navigate = useNavigate()
  // Decides only whether the hint to log in is drawn; the click leads to the same settings page
  // either way.
  const { isLoggedIn } = useAuthTokens()
  // A button without a type would submit a form around it. The arrow is mirrored for right-to-left
  // languages and hidden from screen readers, as the text already names the button.
  return (
    <button
      type="button"
      className="flex w-full max-w-md items-center gap-3 rounded-md border border-line px-4 py-3 text-start hover:bg-background-hover"
      onClick={() => void navigate({ to: `/settings/${HOSTED_PROVIDER_ID}` })}
    >
      <ProviderAvatar provider={HOSTED_PROVIDER_ID} />
      <span className="min-w-0 flex-1">
        <span className="block font-medium">ParlaneAI</span>
        {!isLoggedIn && <span className="block text-xs text-tint-tertiary">{t('Log in to your Parlane account')}</span>}
      </span>
      <IconChevronRight size={18} className="shrink-0 text-tint-tertiary rtl:-scale-x-100" aria-hidden />
    </button>
  )
}
