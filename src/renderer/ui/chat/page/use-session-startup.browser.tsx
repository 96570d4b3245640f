/*
 * Checks how a failed read affects the startup record of a chat. Each case begins a load, draws a
 * component that passes the wrapped error to the hook, and then looks at both the returned failure
 * and the load target. Storage failures must leave the chat loadable, other errors must block it.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { SessionRepositoryError } from '../../../core/session/session-errors'
import { StorageFullError, StorageUnreadableError, StorageWriteError } from '../../../platform/databases/storage-errors'
import {
  SessionStartupRecoveryCoordinator,
  sessionStartupRecovery,
} from '../../../platform/ui-state/session-startup-recovery'
import { showOnPage } from '../../render/theme/test-page'
import { useSessionStartupQueryFailure } from './use-session-startup'

function Chat({ id, error }: { id: string; error: unknown }) {
  // The cause is wrapped, so the hook has to look inside to recognise the disk.
  const failure = useSessionStartupQueryFailure(id, new SessionRepositoryError('get-session', error))
  return <p>{failure ? `The disk: ${failure.message}` : 'The chat itself'}</p>
}

test.each([
  ['a full disk', new StorageFullError(null), /^The disk: Storage is full/, true],
  ['a disk that can not be read', new StorageUnreadableError(null), /^The disk/, true],
  ['a failed write', new StorageWriteError(null), /^The disk/, true],
  ['its own damage', new Error('Unexpected end of JSON input'), /^The chat itself/, false],
])(
  'a chat that can not be read for %s keeps its good name only where the disk is to blame',
  async (id, error, text, opens) => {
    sessionStartupRecovery.begin(id)
    showOnPage(<Chat id={id} error={error} />)
    await expect.element(page.getByText(text)).toBeVisible()
    // The second coordinator is new and shares no memory with the first, so its answer has to come
    // from what was stored.
    for (const recovery of [sessionStartupRecovery, new SessionStartupRecoveryCoordinator()]) {
      expect(recovery.getLoadTarget(id)).toBe(opens ? id : null)
    }
  },
)
