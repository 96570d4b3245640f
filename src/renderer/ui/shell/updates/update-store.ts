import { create } from 'zustand'
import { translate } from '../../../locales/translate'
import { platform } from '../../../platform/desktop/platform'

export interface UpdateState {
  status: 'idle' | 'checking' | 'available' | 'up-to-date' | 'downloading' | 'downloaded' | 'error'
  /** Of the download, in percent. */
  progress: number
  /** The one that was found or downloaded. */
  version: string | null
  error: string | null
  /** People have closed its notice. */
  dismissedVersion: string | null
  dismiss(): void
}

/** How far the program is with bringing itself up to date. */
export const useUpdateStore = create<UpdateState>(set => ({
  status: 'idle',
  progress: 0,
  version: null,
  error: null,
  dismissedVersion: null,
  dismiss: () => set(({ version }) => ({ dismissedVersion: version })),
}))

/** Starts the program anew with the version that was downloaded. */
export function installUpdate(): void {
  platform.installUpdate().catch(() => {
    useUpdateStore.setState({ status: 'error', error: translate('Update failed') })
  })
}
