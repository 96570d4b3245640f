import type { SettingNeed } from '../../core/settings/setting-row'
import { platform } from '../desktop/platform'

/** Whether there is what a setting needs to change anything. */
export async function isMet(need: SettingNeed | undefined): Promise<boolean> {
  if (need === 'updater') return platform.hasUpdater().catch(() => false) // without a main process there is none
  return need !== 'desktop' || platform.isDesktopLike
}
