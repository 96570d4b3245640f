/*
 * Checks both ends of the question about work mode: how a model's free answer becomes a decision
 * or undefined, and how a user message with its attachments becomes the text that the model gets.
 */
import { expect, test } from 'vitest'
import { createMessage } from '../../../../shared/session/message'
import { describeUserMessageForAgentModeDecision, parseAgentModeSuggestionDecision } from './work-mode-suggestion'

// Two objects fail because the match runs from the first brace to the last, and the words between
// them are not JSON.
test.each([
  ['behind a word', 'Sure.\n{"suggest": true,\n"reason": "needs files"}', { suggest: true, reason: 'needs files' }],
  ['without a reason', '{"suggest": false, "reason": null}', { suggest: false, reason: undefined }],
  ['that says neither yes nor no', '{"suggest": "yes"}', undefined],
  ['given twice', '{"suggest": true} or {"suggest": false}', undefined],
  ['that is none', 'I would.', undefined],
])('reads a decision %s', (_, answer, decision) => {
  expect(parseAgentModeSuggestionDecision(answer)).toEqual(decision)
})

test('the message is described with what is attached to it', () => {
  const files = [
    { id: '1', name: 'a.csv', fileType: 'csv' },
    { id: '2', name: 'notes' },
  ] as never
  const links = [{ id: '3', url: 'https://a.test/b' }] as never
  expect(describeUserMessageForAgentModeDecision({ ...createMessage('user', ' '), files, links })).toBe(
    'User message:\n(empty)\n\nAttached files:\n- a.csv (csv)\n- notes\n\nAttached links:\n- https://a.test/b',
  )
  // Without attachments their headings are left out too, and the text is trimmed.
  expect(describeUserMessageForAgentModeDecision(createMessage('user', ' Hi '))).toBe('User message:\nHi')
})
