/*
 * Tells a model which version runs on which platform, and whether the user is signed in, without
 * handing out the tokens.
 */
import { authInfoStore } from '../../../models/hosted/auth-info'
import { platform } from '../../../platform/desktop/platform'
import type { DomainCommands } from './command-line'

/**
 * A failed question becomes 'unknown', so Promise.all still delivers the other answer.
 */
const orUnknown = (answer: Promise<string>) => answer.catch(() => 'unknown')

export const accountCommands: DomainCommands = {
  async version() {
    const [installedVersion, system] = await Promise.all([
      orUnknown(platform.getVersion()),
      orUnknown(platform.getPlatform()),
    ])
    return { installedVersion, platform: system }
  },

  async 'account status'() {
    await authInfoStore.hydrate()
    return { signedIn: authInfoStore.getState().getTokens() !== undefined }
  },
}
