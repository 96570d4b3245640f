/*
 * Greets people who are not signed in, lists what an account offers and opens the login dialog.
 * The view itself holds only whether the dialog is open; the dialog runs the login and hands the
 * tokens to saveAuthTokens. It closes itself through onClose, both on cancelling and after a
 * success.
 */
import { Button } from '@mantine/core'
import { IconCheck } from '@tabler/icons-react'
import { type Ref, useState } from 'react'
import icon from '../../../../../assets/icon.svg'
import { useTranslate } from '../../../locales/translate'
import type { AuthTokens } from '../../../models/hosted/auth-info'
import { TestId } from '../../test-ids'
import { EmailCodeLoginModal } from './email-code-login-modal'
import { LegalLine } from './legal-line'

interface LoginViewProps {
  ref?: Ref<HTMLDivElement>
  language: string
  /**
   * May reject: useLogin awaits it within its try, so a failed save appears as a failed
   * verification and the dialog stays open.
   */
  saveAuthTokens: (tokens: AuthTokens) => Promise<void>
}

/** What an account is good for, and the way to one. */
export function LoginView({ ref, language, saveAuthTokens }: LoginViewProps) {
  const t = useTranslate()
  // The dialog component stays mounted while this is false, so the address typed earlier is still
  // there at the next opening.
  const [isLoggingIn, setLoggingIn] = useState(false)
  // Each translated text is also the React key of its list item, so no two may read the same in a
  // language.
  const reasons = [
    t('Smartest AI-Powered Services for Rapid Access'),
    t('Vision, Drawing, File Understanding and more'),
    t('Hassle-free setup'),
    t('Ideal for work and study'),
  ]
  return (
    <div ref={ref} className="flex flex-col gap-5">
      <header className="flex flex-col items-center gap-2 text-center">
        <img src={icon} alt="" width={48} height={48} draggable={false} />
        <h2 className="text-xl font-semibold">{t('Welcome to Parlane')}</h2>
        <p className="text-tint-secondary">{t('Log in to your Parlane account')}</p>
      </header>
      <Button fullWidth data-testid={TestId.account.login} onClick={() => setLoggingIn(true)}>
        {t('Login')}
      </Button>
      <LegalLine />
      <section className="flex flex-col gap-3 rounded-md border border-line p-4">
        <h3 className="font-medium">
          {t('ParlaneAI offers a user-friendly AI solution to help you enhance productivity')}
        </h3>
        <ul className="flex flex-col gap-2">
          {reasons.map(reason => (
            <li key={reason} className="flex gap-2">
              <IconCheck size={18} className="shrink-0 text-tint-brand" aria-hidden />
              {reason}
            </li>
          ))}
        </ul>
      </section>
      <EmailCodeLoginModal
        opened={isLoggingIn}
        onClose={() => setLoggingIn(false)}
        language={language}
        onLoginSuccess={saveAuthTokens}
      />
    </div>
  )
}
