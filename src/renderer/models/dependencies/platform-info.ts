import type { PlatformType } from '../../../shared/models/call/model-dependencies'
import { getOS } from '../../platform/desktop/operating-system'
import { platform } from '../../platform/desktop/platform'

export interface RendererPlatformInfo {
  type: PlatformType
  platform: string
  os: string
  version: string
}

export async function createDefaultPlatformInfo(): Promise<RendererPlatformInfo> {
  const [name, version] = await Promise.all([platform.getPlatform(), platform.getVersion()])
  return { type: platform.type, platform: name, os: getOS(), version: version || 'unknown' }
}
