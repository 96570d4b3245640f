import { platform } from '../../../platform/desktop/platform'
import type { DomainCommands } from './command-line'

const orUnknown = (answer: Promise<string>) => answer.catch(() => 'unknown')

export const accountCommands: DomainCommands = {
  async version() {
    const [installedVersion, system] = await Promise.all([
      orUnknown(platform.getVersion()),
      orUnknown(platform.getPlatform()),
    ])
    return { installedVersion, platform: system }
  },
}
