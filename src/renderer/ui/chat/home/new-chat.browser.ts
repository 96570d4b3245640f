/*
 * Checks how a prepared chat becomes a stored session, and what a copilot adds to it beforehand.
 * The storing tests put choices into the UI store and a draft under the placeholder id, call
 * createSessionFromDraft, and compare both places afterwards. The remaining tests call
 * applyCopilot on an empty chat and need no stored session.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { createTestApplication } from '../../../application/test-application'
import { holdsOutsideText } from '../../../core/session/outside-texts'
import { startThread } from '../../../core/session/threads'
import { initEmptyChatSession } from '../../../engine/sessions/new-session'
import { rendererApplication, setRendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import { getDraft } from '../../../platform/ui-state/drafts'
import { NEW_SESSION, uiStore } from '../../../platform/ui-state/ui-store'
import { applyCopilot, createSessionFromDraft } from './new-chat'

/**
 * Taken once and put back before each test, because the UI store is a module-wide object that the
 * tests write to.
 */
const untouched = uiStore.getInitialState()

beforeEach(async () => {
  // Stored values and UI state are reset before the application starts, so that it does not start
  // from what an earlier test left.
  localStorage.clear()
  uiStore.setState(untouched)
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
})

test('all that was chosen for the new chat goes along into it, and the next one begins afresh', async () => {
  uiStore.setState({
    newSessionState: { knowledgeBase: { id: 1, name: 'Notes' }, commandApprovalMode: 'full_access' },
    newSessionWorkingDirectoriesDefault: ['/home/me'],
    newSessionWebBrowsingDefault: true,
    sessionAgentModeMap: { [NEW_SESSION]: { value: 'off', locked: false, lockReason: null } },
  })
  // The draft belongs to the placeholder id until the session exists, and must then be found under
  // the new id.
  getDraft(NEW_SESSION).setText('Hello')

  const { id, settings } = await createSessionFromDraft(initEmptyChatSession())
  // Full access was never set directly: it follows from the approval mode `full_access`. The work
  // mode comes from the entry kept under the placeholder id.
  expect(settings).toMatchObject({
    agentMode: { value: 'off' },
    workingDirectories: ['/home/me'],
    commandApprovalMode: 'full_access',
    agentFullAccess: true,
    knowledgeBase: { id: 1, name: 'Notes' },
    webBrowsing: true,
  })
  // Choices made for this one chat are cleared, while the default for working directories stays
  // for the next.
  expect(uiStore.getState()).toMatchObject({
    newSessionState: {},
    newSessionWorkingDirectoriesDefault: ['/home/me'],
    sessionAgentModeMap: {},
  })
  expect([getDraft(NEW_SESSION).text, getDraft(id).text]).toEqual(['', 'Hello'])
})

test('a chat that can not be stored leaves everything as it was', async () => {
  // Rejects a single write. The clearing steps and the move of the draft come after the awaited
  // creation, so a failure there must leave them undone.
  vi.spyOn(platform, 'setStoreValue').mockRejectedValueOnce(new Error('The disk is full'))
  uiStore.setState({ newSessionState: { agentFullAccess: true } })
  getDraft(NEW_SESSION).setText('Hello')
  await expect(createSessionFromDraft(initEmptyChatSession())).rejects.toThrow()
  expect(getDraft(NEW_SESSION).text).toBe('Hello')
  expect(uiStore.getState().newSessionState).toEqual({ agentFullAccess: true })
})

test.each([
  [{ type: 'storage-key', storageKey: 'picture:a' } as const, { assistantAvatarKey: 'picture:a', picUrl: 'old' }],
  [{ type: 'url', url: 'new' } as const, { assistantAvatarKey: undefined, picUrl: 'new' }],
  [undefined, { assistantAvatarKey: undefined, picUrl: 'old' }],
])('a copilot brings its prompt, its name and its face: %j', (avatar, face) => {
  // The empty name makes the fallback visible. `picUrl` is `old` in every row, and an avatar of
  // type `url` is the one case that replaces it.
  const copilot = { id: 'c1', name: '', prompt: 'Answer in verse.', avatar, picUrl: 'old' }
  const chat = applyCopilot(initEmptyChatSession(), copilot)
  expect(chat).toMatchObject({ ...face, copilotId: 'c1', name: 'Untitled' })
  // Exactly one message is expected, as the copilot's prompt takes the place of the messages that
  // the chat had.
  expect(chat.messages.map(({ role, contentParts }) => [role, contentParts])).toEqual([
    ['system', [{ type: 'text', text: 'Answer in verse.' }]],
  ])
})

test('a chat with a copilot that others wrote knows it, in each of its threads', () => {
  const copilot = { id: 'c1', name: 'Poet', prompt: 'Answer in verse.' }
  const begin = (more: object) => ({ ...applyCopilot(initEmptyChatSession(), { ...copilot, ...more }), id: 'chat' })
  expect(holdsOutsideText(begin({}))).toBe(false)
  const chat = begin({ isToldByOthers: true })
  expect(holdsOutsideText(chat)).toBe(true)
  // With the list of threads emptied, the mark has to be found in what startThread leaves in the
  // chat itself.
  expect(holdsOutsideText({ ...startThread(chat), threads: [] })).toBe(true)
})
