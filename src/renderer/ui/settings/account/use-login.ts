/*
 * Keeps the state of a login by e-mail code and offers the steps to a dialog. sendCode checks the
 * address, asks for a code, opens the code step and starts the countdown that blocks another
 * request; verifyCode exchanges address and code for tokens and waits until the caller has stored
 * them. Both resolve to a boolean and put failures into loginError instead of rejecting. Each
 * remembers the attempt counter at its start, and reset raises it, so late answers change nothing.
 */
import { useEffect, useRef, useState } from 'react'
import { useTranslate } from '../../../locales/translate'
import { loginOrSignupWithEmailCode, sendEmailLoginCode } from '../../../models/hosted/account'
import type { AuthTokens } from '../../../models/hosted/auth-info'
import { getLogger } from '../../../platform/logging/logger'
import {
  getLoginCodeVerificationErrorPresentation,
  getSendLoginCodeErrorPresentation,
  type LoginError,
} from './login-errors'

export const EMAIL_CODE_RESEND_SECONDS = 60
/**
 * The dialog cuts its input to this length and submits on reaching it. The texts say 6-digit on
 * their own, so they have to change along with it.
 */
export const CODE_LENGTH = 6

export type LoginState = 'idle' | 'sending_code' | 'code_sent' | 'verifying_code' | 'success' | 'error'

interface LoginOptions {
  /** Of the interface. */
  language: string
  onLoginSuccess: (tokens: AuthTokens) => Promise<void> | void
}

const logger = getLogger('login')

/** Signing in by e-mail: an address, the code that is sent there, and the tokens that it brings. */
export function useLogin({ language, onLoginSuccess }: LoginOptions) {
  const t = useTranslate()
  const [email, storeEmail] = useState('')
  const [code, setCode] = useState('')
  const [loginState, setLoginState] = useState<LoginState>('idle')
  const [loginError, setLoginError] = useState<LoginError>()
  // Separate from loginState, because 'error' doesn't tell at which step it happened: after a
  // refused code the code field has to stay open.
  const [hasEnteredCodeStep, setEnteredCodeStep] = useState(false)
  const { countdown, startCountdown, stopCountdown } = useCountdown()
  /** Counts the times that people gave up: what was asked for before is dropped when it comes. */
  const attempt = useRef(0)

  const address = email.trim()
  const isBusy = loginState === 'sending_code' || loginState === 'verifying_code'

  const fail = (error: LoginError) => {
    setLoginError(error)
    setLoginState('error')
    // Lets the callers set the error and return their own false in one statement.
    return false
  }
  const leaveCodeStep = () => {
    setCode('')
    setLoginError(undefined)
    setLoginState('idle')
    setEnteredCodeStep(false)
  }

  return {
    email,
    code,
    setCode,
    loginState,
    loginError,
    countdown,
    hasEnteredCodeStep,
    canSendCode: address !== '' && countdown === 0 && !isBusy,
    canVerifyCode: address !== '' && code.trim().length === CODE_LENGTH && !isBusy,

    /** Another address needs another code. */
    setEmail(text: string) {
      storeEmail(text)
      // While the countdown runs the step stays open; the dialog keeps the address field disabled
      // for that time.
      if (hasEnteredCodeStep && countdown === 0) leaveCodeStep()
    },

    async sendCode(): Promise<boolean> {
      // Read before the first await, to be compared with the counter after it.
      const current = attempt.current
      if (!address) return fail({ message: t('Please enter your email address') })
      if (!/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(address)) return fail({ message: t('Please enter a valid email address') })
      setLoginState('sending_code')
      setLoginError(undefined)
      // A new code is on its way, so digits typed for the last one go.
      setCode('')
      try {
        const { result } = await sendEmailLoginCode({ email: address, lang: getLanguagePath(language) })
        if (attempt.current !== current) return false
        // Thrown within the try to share the path of a failed request. The text holds no JSON, so
        // it is shown as it is.
        if (result !== 'sent') throw new Error(t('Failed to send login code'))
        setLoginState('code_sent')
        setEnteredCodeStep(true)
        startCountdown(EMAIL_CODE_RESEND_SECONDS)
        return true
      } catch (error) {
        if (attempt.current !== current) return false
        logger.error('Failed to send login code:', error)
        return fail(getSendLoginCodeErrorPresentation(error, t))
      }
    },

    async verifyCode(): Promise<boolean> {
      const current = attempt.current
      if (!address) return fail({ message: t('Please enter your email address') })
      if (code.trim().length !== CODE_LENGTH) {
        return fail({ message: t('Please enter the 6-digit verification code') })
      }
      setLoginState('verifying_code')
      setLoginError(undefined)
      try {
        const tokens = await loginOrSignupWithEmailCode({ email: address, code: code.trim() })
        if (attempt.current !== current) return false
        // Within the try as well: if storing the tokens fails, people see the general verification
        // error.
        await onLoginSuccess(tokens)
        // Checked a second time, as the dialog may close while the tokens are stored; otherwise
        // the idle state set by reset would turn into 'success'.
        if (attempt.current !== current) return false
        setLoginState('success')
        return true
      } catch (error) {
        if (attempt.current !== current) return false
        logger.error('Failed to verify login code:', error)
        return fail(getLoginCodeVerificationErrorPresentation(error, t))
      }
    },

    /** Begins anew with the same address. */
    reset() {
      attempt.current += 1
      stopCountdown()
      leaveCodeStep()
    },
  }
}

/** Whole seconds. It goes by the clock, as a hidden page has slow timers. */
function useCountdown() {
  const [end, setEnd] = useState(0)
  const [countdown, setCountdown] = useState(0)
  useEffect(() => {
    if (countdown <= 0) return
    // Each tick stores a new number, which runs the effect again and sets the next timer, until 0
    // ends the chain. A timer that comes 5 seconds late makes the number jump instead of lagging
    // behind.
    const timer = setTimeout(() => setCountdown(secondsUntil(end)), 1000)
    return () => clearTimeout(timer)
  }, [end, countdown])
  return {
    countdown,
    startCountdown(seconds: number) {
      setEnd(Date.now() + seconds * 1000)
      setCountdown(seconds)
    },
    // At 0 the effect clears the pending timer and sets no other, so end can keep its old value.
    stopCountdown: () => setCountdown(0),
  }
}

/**
 * Rounds because timers fire a little late: 58,996 ms left give 59, where cutting off would give
 * 58. A time in the past gives 0.
 */
const secondsUntil = (time: number) => Math.max(0, Math.round((time - Date.now()) / 1000))

/** The language of the message with the code. */
export const getLanguagePath = (language: string) =>
  language === 'zh-Hans' || language === 'zh-Hant' ? 'zh' : language.toLowerCase()
