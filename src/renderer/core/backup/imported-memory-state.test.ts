import { expect, test } from 'vitest'
import type { Session } from '../../../shared/session/session'
import type { SessionPromptContextSnapshot } from '../../../shared/settings/session-settings'
import { resolveImportedMemoryState, translateImportedSessionMemoryState } from './imported-memory-state'

const owners = [{ id: 'cook', name: 'Cook' }]
const tokensOf = (token: string) => ['cook', 'guide'].map(id => ({ id, token }))
const current = {
  settings: { memoryStateToken: 'today' },
  values: { 'copilot-memory-owners': owners, 'copilot-memory-state-tokens': tokensOf('today') },
}
const imported = {
  settings: { memoryStateToken: 'backup', theme: 1 },
  values: {
    'copilot-memories': { cook: [] },
    'copilot-memory-owners': owners,
    'copilot-memory-state-tokens': tokensOf('backup'),
  },
}

const snapshot = (memoryStateToken: string, memoryCopilotId?: string) =>
  ({ memoryStateToken, ...(memoryCopilotId && { memoryCopilotId }) }) as SessionPromptContextSnapshot

/** The token that a prompt of the main thread has afterwards. */
function translate(
  records: Parameters<typeof resolveImportedMemoryState>[0],
  taken: SessionPromptContextSnapshot,
  copilotId?: string,
) {
  const { state, records: renewed } = resolveImportedMemoryState(records, current)
  const session: Session = {
    id: 'a',
    name: 'A',
    messages: [],
    settings: { sessionPromptContextSnapshot: taken },
    threads: [{ id: 't', name: 'T', createdAt: 1, messages: [], sessionPromptContextSnapshot: taken }],
    ...(copilotId && { copilotId }),
  }
  const { settings, threads } = translateImportedSessionMemoryState(session, state)
  const token = settings?.sessionPromptContextSnapshot?.memoryStateToken
  expect(threads?.[0]?.sessionPromptContextSnapshot?.memoryStateToken).toBe(token)
  return { token, final: state.final, renewed }
}

test('memory that is replaced gets new tokens, which prompts that were built from it follow', () => {
  const followed = translate(imported, snapshot(':backup'))
  expect(followed.renewed.settings).toEqual({ theme: 1, memoryStateToken: followed.final.globalToken })
  expect(followed.final.globalToken).not.toMatch(/^(backup|today|)$/)
  expect(followed.token).toBe(`:${followed.final.globalToken}`)
  expect(translate(imported, snapshot(':older')).token).toBe(':older')

  const ofCook = translate(imported, snapshot('backup:', 'cook'), 'cook')
  const cookToken = ofCook.final.copilotTokens.get('cook')
  expect(ofCook.token).toBe(`${cookToken}:`)
  expect(ofCook.renewed.values).toMatchObject({
    'copilot-memory-state-tokens': [{ id: 'cook', token: cookToken }, { id: 'guide' }],
  })
})

test('where the memory of today stays, all prompts of the backup belong to it', () => {
  expect(translate({}, snapshot(':older')).token).toBe(':today')
  expect(translate({}, snapshot('older:', 'cook'), 'cook').token).toBe('today:')
})

test('a prompt of which only half the memory was replaced is built anew', () => {
  expect(translate({ settings: imported.settings }, snapshot('today:backup'), 'guide').token).toBe('today:backup')
})
