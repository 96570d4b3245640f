import { expect, test } from 'vitest'
import type { SessionSettings } from '../../../shared/settings/session-settings'
import { holdsPermissions, keepOwnPermissions } from './restored-permissions'

const fullAccess: SessionSettings = { commandApprovalMode: 'full_access' }
const notes: SessionSettings = { knowledgeBase: { id: 1, name: 'Notes' } }
const folders: SessionSettings = { workingDirectories: ['/project', '/home/ann'] }
const later = { mayPublish: true } as SessionSettings

test.each<[string, SessionSettings, SessionSettings, SessionSettings]>([
  ['commands that run unasked', fullAccess, {}, {}],
  [
    'commands that run unasked, where people want to be asked each time',
    fullAccess,
    { commandApprovalMode: 'always_ask' },
    { commandApprovalMode: 'always_ask' },
  ],
  ['the same in the words of an older version', { agentFullAccess: true }, fullAccess, fullAccess],
  [
    'a question for each command',
    { commandApprovalMode: 'always_ask' },
    fullAccess,
    { commandApprovalMode: 'always_ask' },
  ],
  ['folders', folders, { workingDirectories: ['/project'] }, { workingDirectories: ['/project'] }],
  ['folders of a chat that is not here', folders, {}, {}],
  ['documents that are others on this machine', notes, {}, {}],
  ['the documents of today', notes, notes, notes],
  ['something that nobody has thought of yet', later, {}, {}],
  ['how it answers', { temperature: 1, modelId: 'a' }, { temperature: 2 }, { temperature: 1, modelId: 'a' }],
])('a restored chat brings %s', (_, restored, today, expected) => {
  expect(keepOwnPermissions(restored, today)).toEqual(expected)
  expect(holdsPermissions(restored)).toBe(!('temperature' in restored || restored.commandApprovalMode === 'always_ask'))
})
