/*
 * Runs maintenance passes over real sessions of a test application, with the list of owners and
 * the deletion replaced by spies. The replaced runMaintenance hands the scope that the pass
 * collected to the real planOrphanCleanup, so the expected ids check collecting and planning
 * together.
 */
import { expect, test, vi } from 'vitest'
import { planOrphanCleanup } from '../../../main/documents/long-files/plan-orphan-cleanup'
import type { MaintenanceRequest } from '../../../shared/long-files/requests'
import type { Message } from '../../../shared/session/message'
import { createTestApplication } from '../../application/test-application'
import { rendererApplication, setRendererApplication } from '../../platform/application'
import { platform } from '../../platform/desktop/platform'
import { runSessionAttachmentRagMaintenancePass } from './clean-up-long-files'

/**
 * The files differ in nothing but sessionAttachmentId, so no other field can tell which record a
 * message names.
 */
const ask = (id: string, ...attachmentIds: number[]): Message => ({
  id,
  role: 'user',
  contentParts: [],
  files: attachmentIds.map(sessionAttachmentId => ({
    id: 'book',
    name: 'book.txt',
    fileType: '',
    sessionAttachmentId,
  })),
})

test('only indexes that nobody can search are deleted', async () => {
  setRendererApplication(createTestApplication())
  const { sessions } = rendererApplication
  const shown = await sessions.createSession({
    name: 'Shown',
    messages: [ask('first', 1), ask('again', 2)],
    threads: [{ id: 'thread', name: '', messages: [ask('threaded', 3)], createdAt: 1 }],
    messageForksHash: { first: { position: 0, createdAt: 1, lists: [{ id: 'branch', messages: [ask('beside', 4)] }] } },
  })
  const archived = await sessions.createSession({ name: 'Archived', messages: [ask('old', 5)] })
  await sessions.archiveSession(archived.id)
  const own = (attachmentId: number, sessionId: string, messageId: string) => ({ attachmentId, sessionId, messageId })
  // Records 1 to 5 are named by messages in the list, a thread, a fork and an archived chat. Chat
  // "new" doesn't exist, so 6 survives only because the waiting list names it. No message names 7,
  // and 8 has no chat either, which leaves [7, 8].
  const owners = [
    own(1, shown.id, 'first'),
    own(2, shown.id, 'deleted'), // another message names it
    own(3, shown.id, 'threaded'),
    own(4, shown.id, 'beside'),
    own(5, archived.id, 'old'),
    own(6, 'new', 'of a draft'),
    own(7, shown.id, 'deleted'),
    own(8, 'gone', 'deleted'),
  ]
  const controller = platform.getSessionAttachmentRagController()
  vi.spyOn(controller, 'listOwners').mockResolvedValue(owners)
  const runMaintenance = vi
    .spyOn(controller, 'runMaintenance')
    .mockImplementation(async (scope: MaintenanceRequest) => ({
      interruptedFailedCount: 0,
      canceledPurgedCount: 0,
      orphanDeletedIds: planOrphanCleanup(owners, scope).deleteIds,
    }))
  const run = () => runSessionAttachmentRagMaintenancePass(() => [{ sessionAttachmentId: 6 }])
  expect((await run())?.orphanDeletedIds).toEqual([7, 8])

  // What can't be read may still name them.
  runMaintenance.mockClear()
  // One unreadable chat has to end the pass before anything is deleted, since a scope without its
  // messages would make their records look orphaned.
  vi.spyOn(sessions, 'getSession').mockRejectedValue(new Error('damaged'))
  await expect(run()).rejects.toThrow('damaged')
  expect(runMaintenance).not.toHaveBeenCalled()
})
