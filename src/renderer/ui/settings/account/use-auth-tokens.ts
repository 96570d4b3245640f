/*
 * Tells components whether tokens are stored, and signs in or out with a log entry on failure.
 */
import { useStore } from 'zustand'
import { type AuthTokens, authInfoStore } from '../../../models/hosted/auth-info'
import { signIn, signOut } from '../../../models/hosted/sign-in'
import { getLogger } from '../../../platform/logging/logger'

const logger = getLogger('account')

export function useAuthTokens() {
  // Selecting a boolean means that exchanged tokens alone cause no new render.
  const isLoggedIn = useStore(authInfoStore, ({ getTokens }) => getTokens() !== undefined)
  return { isLoggedIn, saveAuthTokens, clearAuthTokens }
}

async function saveAuthTokens(tokens: AuthTokens): Promise<void> {
  try {
    await signIn(tokens)
  } catch (error) {
    logger.error('❌ Failed to save tokens:', error)
    // Passed on so that verifyCode reports a failure and the dialog stays open.
    throw error
  }
}

/** Never fails: whoever wants to leave can't do anything about it. */
async function clearAuthTokens(): Promise<void> {
  try {
    await signOut()
  } catch (error) {
    logger.error('Failed to clear auth tokens:', error)
  }
}
