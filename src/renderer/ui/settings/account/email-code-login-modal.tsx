/*
 * Shows the e-mail login as one dialog: an address form, a code field that opens once a code was
 * sent, and a button that verifies. The state of the login lives in useLogin, and the component
 * turns it into fields, labels and locks. It adds two things of its own: a complete code is
 * submitted without a click, and the focus moves to the code field when the second step begins.
 * Cancelling and a successful login both end in close, so the next opening starts at the address
 * step.
 */
import { Alert, Button, TextInput } from '@mantine/core'
import { IconRefresh } from '@tabler/icons-react'
import { useEffect, useRef } from 'react'
import { useTranslate } from '../../../locales/translate'
import type { AuthTokens } from '../../../models/hosted/auth-info'
import { AdaptiveModal } from '../../render/components/adaptive-modal'
import { TestId } from '../../test-ids'
import { LegalLine } from './legal-line'
import { LoginErrorMessage } from './login-error-message'
import { CODE_LENGTH, useLogin } from './use-login'

interface EmailCodeLoginModalProps {
  opened: boolean
  onClose: () => void
  language: string
  onLoginSuccess: (tokens: AuthTokens) => Promise<void> | void
}

export function EmailCodeLoginModal({ opened, onClose, language, onLoginSuccess }: EmailCodeLoginModalProps) {
  const t = useTranslate()
  const login = useLogin({ language, onLoginSuccess })
  const { email, code, loginState, loginError, countdown, hasEnteredCodeStep, canSendCode, canVerifyCode } = login
  // Kept apart from isBusy because the code field locks only during verification, while the
  // address also locks as a code is being sent.
  const isVerifying = loginState === 'verifying_code'
  const isBusy = isVerifying || loginState === 'sending_code'

  const close = () => {
    // The ref is declared further down, which works because close runs only after the render has
    // finished.
    submitted.current = ''
    // Drops an answer that is still on its way, so nobody is signed in after having left.
    login.reset()
    onClose()
  }
  const verify = async () => {
    // A refused code gives false, and the dialog stays open with the error.
    if (await login.verifyCode()) close()
  }

  /** The last digit submits a code, but only once: after a refusal people correct it. */
  const submitted = useRef('')
  const latestVerify = useRef(verify)
  // The effect below doesn't list verify, which is a new function on each render. Through the ref
  // it calls the latest one, which holds the current address and code.
  latestVerify.current = verify
  useEffect(() => {
    // A shorter code arms the submission again: after a refused 123456, Backspace leaves 12345 and
    // clears the mark, so typing the 6 sends 123456 once more.
    if (code.length < CODE_LENGTH) submitted.current = ''
    else if (hasEnteredCodeStep && !isBusy && submitted.current !== code) {
      // Set before the call. A refusal makes isBusy false and runs the effect again with the same
      // code, which without the mark would be sent over and over.
      submitted.current = code
      void latestVerify.current()
    }
  }, [code, hasEnteredCodeStep, isBusy])

  const codeField = useRef<HTMLInputElement>(null)
  useEffect(() => {
    // A disabled field can't take the focus, so this waits for the render that enables it.
    if (hasEnteredCodeStep) codeField.current?.focus()
  }, [hasEnteredCodeStep])

  return (
    <AdaptiveModal opened={opened} onClose={close} onlyButtonsClose centered title={t('Login to ParlaneAI')}>
      <div className="flex flex-col gap-4">
        <p className="text-tint-secondary">
          {hasEnteredCodeStep
            ? t('Enter the 6-digit verification code we sent to your email.')
            : t('If no account exists, it will automatically create one.')}
        </p>
        <form
          className="flex flex-wrap items-end gap-2"
          onSubmit={event => {
            // Keeps the browser from loading a page for the form.
            event.preventDefault()
            if (canSendCode) void login.sendCode()
          }}
        >
          <TextInput
            className="min-w-40 flex-1"
            label={t('Email')}
            type="email"
            // Our own words explain what is wrong with an address.
            formNoValidate
            dir="ltr"
            placeholder="name@example.com"
            autoComplete="email"
            data-autofocus
            data-testid={TestId.account.email}
            value={email}
            // A disabled field would lose the focus, which people need after a refusal.
            readOnly={isBusy}
            disabled={hasEnteredCodeStep && countdown > 0}
            onChange={event => login.setEmail(event.currentTarget.value)}
          />
          <Button
            type="submit"
            variant="default"
            leftSection={hasEnteredCodeStep && <IconRefresh size={15} />}
            disabled={!canSendCode && loginState !== 'sending_code'}
            loading={loginState === 'sending_code'}
            data-testid={TestId.account.sendCode}
          >
            {countdown > 0 ? t('Resend in {{count}}s', { count: countdown }) : t('Send Code')}
          </Button>
        </form>
        <TextInput
          ref={codeField}
          className={hasEnteredCodeStep ? undefined : 'opacity-65'}
          label={t('Verification Code')}
          dir="ltr"
          inputMode="numeric"
          autoComplete="one-time-code"
          data-testid={TestId.account.code}
          value={code}
          readOnly={isVerifying}
          disabled={!hasEnteredCodeStep}
          onChange={event => login.setCode(event.currentTarget.value.replace(/\D/g, '').slice(0, CODE_LENGTH))}
        />
        {loginError && (
          <Alert color="parlane-error" role="alert" title={loginError.title ?? t('Verification failed')}>
            <LoginErrorMessage message={loginError.message} />
          </Alert>
        )}
        <LegalLine />
      </div>
      <AdaptiveModal.Actions>
        <AdaptiveModal.CloseButton onClick={close}>{t('Cancel')}</AdaptiveModal.CloseButton>
        <Button
          disabled={!canVerifyCode && !isVerifying}
          loading={isVerifying}
          data-testid={TestId.account.verify}
          onClick={() => void verify()}
        >
          {t('Verify and Log in')}
        </Button>
      </AdaptiveModal.Actions>
    </AdaptiveModal>
  )
}
