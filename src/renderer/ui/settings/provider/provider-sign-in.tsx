/*
 * Shows the sign-in of a provider and leads people through it. The state lives in useOAuth: its
 * `step` decides whether the login button, the waiting row or one of the two dialogs is shown, and
 * the components only call back into it. Starting leads from rest to the browser, and from there
 * to a pasted code or a device code where the flow needs one. Success stores credentials, failure
 * shows a toast, and cancelling returns to rest.
 */
import { Badge, Button, Loader, TextInput } from '@mantine/core'
import { useState } from 'react'
import type { OAuthProviderInfo } from '../../../../shared/channels/oauth-channels'
import { useTranslate } from '../../../locales/translate'
import { platform } from '../../../platform/desktop/platform'
import { toastActions } from '../../../platform/ui-state/toasts'
import { AdaptiveModal } from '../../render/components/adaptive-modal'
import { SegmentedControl } from '../../render/components/segmented-control'
import { type SignInStep, useOAuth, useOAuthProvider } from './use-oauth'

/** They have no key. */
export const OAUTH_ONLY_PROVIDERS: readonly string[] = ['qwen-portal']

/** People sign in to some providers in place of entering a key. Where this program can't, only one without keys says so. */
export function ProviderSignIn({ providerId }: { providerId: string }) {
  const t = useTranslate()
  const info = useOAuthProvider(providerId)
  // The key gives each provider a fresh component. Without it, a switch of provider would carry
  // the step of a running sign-in over to the next one; with it, the old component unmounts and
  // its cleanup cancels that sign-in.
  if (info) return <Authentication key={providerId} providerId={providerId} info={info} />
  // Compares with null because undefined means that the offers are still loading. A looser test
  // would flash the notice before they arrive.
  const isMissed = info === null && OAUTH_ONLY_PROVIDERS.includes(providerId)
  return isMissed && <p className="text-tint-secondary">{t('This version offers no sign-in yet.')}</p>
}

function Authentication({ providerId, info }: { providerId: string; info: OAuthProviderInfo }) {
  const t = useTranslate()
  // `hasOAuth` says that credentials are stored, `isActive` that they are used in place of the
  // key. They can differ: after a switch to the API key the badge still says "Logged in". The
  // failure text can be empty, hence `||` and not `??` for the fallback.
  const { step, hasOAuth, isActive, signIn, cancel, exchangeCode, chooseMode, logout } = useOAuth(
    providerId,
    info,
    error => toastActions.add(error || t('Login failed')),
  )
  // The mode switch needs both stored credentials and a key to choose instead. Credentials are
  // tested before the step, so a finished sign-in shows at once. The OpenAI note goes by the id of
  // the sign-in, so it also appears for another provider that shares it.
  return (
    <section aria-label={t('Authentication')} className="flex flex-col items-start gap-2">
      <h3 className="font-medium">{t('Authentication')}</h3>
      {hasOAuth && !OAUTH_ONLY_PROVIDERS.includes(providerId) && (
        <SegmentedControl
          aria-label={t('Authentication')}
          data={[
            { value: 'apikey', label: t('API Key') },
            { value: 'oauth', label: t('OAuth Login') },
          ]}
          value={isActive ? 'oauth' : 'apikey'}
          onChange={value => chooseMode(value === 'oauth' ? 'oauth' : 'apikey')}
        />
      )}
      <div className="flex min-h-9 flex-wrap items-center gap-3">
        {hasOAuth ? (
          <>
            <Badge variant="light">{t('Logged in')}</Badge>
            <Button variant="default" onClick={logout}>
              {t('Logout')}
            </Button>
          </>
        ) : step.at === 'rest' ? (
          <Button onClick={() => void signIn()}>{t('Login with OAuth')}</Button>
        ) : (
          <>
            <Waiting />
            <Button variant="default" onClick={cancel}>
              {t('Cancel')}
            </Button>
          </>
        )}
      </div>
      {info.providerId === 'openai' && (
        <p className="text-tint-secondary">
          {t(
            'When OAuth Login is enabled, OpenAI requests use the Responses transport instead of the legacy Chat Completions transport.',
          )}
        </p>
      )}
      <CodeDialog step={step} onCancel={cancel} onConfirm={exchangeCode} onBeginAnew={signIn} />
      <DeviceDialog step={step} onCancel={cancel} />
    </section>
  )
}

/**
 * The status role lets screen readers announce the wait without moving the focus.
 */
function Waiting() {
  const t = useTranslate()
  return (
    <span role="status" className="flex items-center gap-2 text-tint-secondary">
      <Loader size={16} />
      {t('Waiting for authorization...')}
    </span>
  )
}

/**
 * Both dialogs are rendered at all times and get the whole step. As a step has one `at`, no more
 * than one of them is open.
 */
interface StepDialogProps {
  step: SignInStep
  onCancel(): void
}

interface CodeDialogProps extends StepDialogProps {
  /**
   * Resolves after a refusal too, which arrives as `isRefused` on the step and not as a rejection.
   */
  onConfirm(code: string): Promise<void>
  /**
   * The step stays at the code while a new attempt starts, so the dialog remains open. If that
   * start fails, the step returns to rest and the dialog closes.
   */
  onBeginAnew(): Promise<void>
}

function CodeDialog(props: CodeDialogProps) {
  const t = useTranslate()
  return (
    <AdaptiveModal
      opened={props.step.at === 'code'}
      onClose={props.onCancel}
      onlyButtonsClose
      title={t('Authorization Code')}
    >
      <CodeForm {...props} />
    </AdaptiveModal>
  )
}

/**
 * One submit button has two jobs: it sends the pasted code or, after a refusal, opens the
 * authorization page for another one.
 */
function CodeForm({ step, onCancel, onConfirm, onBeginAnew }: CodeDialogProps) {
  const t = useTranslate()
  const [code, setCode] = useState('')
  const [isConfirming, setConfirming] = useState(false)
  const isRefused = step.at === 'code' && step.isRefused
  // Spaces alone don't count as a code. After a refusal the field may be empty, since the button
  // then asks for a new code and sends none.
  const isReady = isRefused || code.trim() !== ''
  const confirm = async () => {
    // A second submit during the first would send a code twice, though it counts once.
    if (!isReady || isConfirming) return
    setConfirming(true)
    if (isRefused) {
      setCode('')
      await onBeginAnew()
    } else {
      await onConfirm(code.trim())
    }
    // Reached after failures as well, because both callbacks report them and resolve. One that
    // rejected would leave the button loading.
    setConfirming(false)
  }
  return (
    <form
      onSubmit={event => {
        // Keeps the browser from submitting the form itself, which would reload the page.
        event.preventDefault()
        void confirm()
      }}
    >
      <TextInput
        label={step.at === 'code' ? step.instructions : t('Authorization Code')}
        placeholder={t('Paste code here')}
        dir="ltr"
        autoComplete="off"
        data-autofocus
        value={code}
        onChange={event => setCode(event.currentTarget.value)}
      />
      <AdaptiveModal.Actions>
        <AdaptiveModal.CloseButton onClick={onCancel}>{t('Cancel')}</AdaptiveModal.CloseButton>
        <Button type="submit" disabled={!isReady} loading={isConfirming}>
          {isRefused ? t('Open Authorization Page') : t('Confirm')}
        </Button>
      </AdaptiveModal.Actions>
    </form>
  )
}

/**
 * There is nothing to confirm here: useOAuth already waits for the approval, and the dialog closes
 * when the step moves on. The button opens the authorization page again for people who have closed
 * it.
 */
function DeviceDialog({ step, onCancel }: StepDialogProps) {
  const t = useTranslate()
  const { userCode, verificationUri } = step.at === 'device' ? step : { userCode: '', verificationUri: '' }
  return (
    <AdaptiveModal opened={step.at === 'device'} onClose={onCancel} onlyButtonsClose title={t('Device Authorization')}>
      <div className="flex flex-col items-center gap-4 text-center">
        <p>{t('Enter the code below on the authorization page, then wait for approval.')}</p>
        <p dir="ltr" className="font-mono text-2xl font-semibold tracking-widest wrap-anywhere select-all">
          {userCode}
        </p>
        <Waiting />
      </div>
      <AdaptiveModal.Actions>
        <AdaptiveModal.CloseButton onClick={onCancel}>{t('Cancel')}</AdaptiveModal.CloseButton>
        {verificationUri && (
          <Button data-autofocus onClick={() => void platform.openLink(verificationUri)}>
            {t('Open Authorization Page')}
          </Button>
        )}
      </AdaptiveModal.Actions>
    </AdaptiveModal>
  )
}
