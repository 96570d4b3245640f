/*
 * Sets out in tables what submitting does, what the button is for and which modifiers fit each
 * sending shortcut. The first two tables name only what differs from a shared starting point.
 */
import { expect, test } from 'vitest'
import type { SendMessageShortcut } from '../../../../shared/settings/shortcuts'
import { isSendShortcutPressed } from './send-shortcuts'
import { resolveSendButtonMode, resolveSubmitAction } from './submit-action'

/**
 * Here a message can be sent at once, so any other result comes from what a row overrides.
 */
const idle = {
  generating: false,
  sessionType: 'chat' as const,
  queueLength: 0,
  queueEnabled: true,
  hasModel: true,
  needGenerating: true,
  blockedForOtherReasons: false,
}

// A message that already waits turns sending into "queue-resume" even without a reply running, but
// one that needs no reply is sent directly.
test.each([
  ['send', {}],
  ['block', { hasModel: false }],
  ['block', { blockedForOtherReasons: true }],
  ['block', { sessionType: 'picture' as const }],
  ['queue', { generating: true }],
  ['block', { generating: true, queueEnabled: false }],
  ['block', { generating: true, needGenerating: false }],
  ['queue-resume', { queueLength: 1 }],
  ['send', { queueLength: 1, needGenerating: false }],
])('%s when %j', (action, situation) => {
  expect(resolveSubmitAction({ ...idle, ...situation })).toBe(action)
})

// Where the draft could not be queued during a reply, for instance with 20 already waiting, the
// button stops the reply instead.
test.each([
  ['send', { generating: false }],
  ['queue', {}],
  ['stop', { isEmpty: true }],
  ['stop', { sendDisabled: true }],
  ['stop', { queueLength: 20 }],
  ['stop', { queueEnabled: false }],
  ['stop', { hasModel: false }],
])('the button is for "%s" when %j during a reply', (mode, situation) => {
  // Starts from a reply in progress and a draft ready to go, so the row without changes gives
  // "queue". The first row turns the reply off again.
  const busy = { ...idle, generating: true, isEmpty: false, sendDisabled: false }
  expect(resolveSendButtonMode({ ...busy, ...situation })).toBe(mode)
})

test.each<[SendMessageShortcut, string]>([
  ['', ''],
  ['Enter', 'Enter'],
  ['Ctrl+Enter', 'Ctrl, Ctrl+Alt'],
  ['CommandOrControl+Enter', 'Ctrl, Meta, Ctrl+Alt'],
  ['Command+Enter', 'Meta, Shift+Meta'],
  ['Shift+Enter', 'Shift, Shift+Ctrl, Shift+Meta'],
  ['Ctrl+Shift+Enter', 'Shift+Ctrl'],
])('"%s" is pressed with: %s', (shortcut, expected) => {
  // Tries Enter with eight sets of modifiers and keeps those that are accepted, in this order,
  // which the expected texts have to follow. "Enter" stands for no modifier, and "Shift+Ctrl" sets
  // both flags because it contains both names.
  const held = ['Enter', 'Shift', 'Ctrl', 'Alt', 'Meta', 'Shift+Ctrl', 'Shift+Meta', 'Ctrl+Alt'].filter(keys =>
    isSendShortcutPressed(
      {
        key: 'Enter',
        shiftKey: keys.includes('Shift'),
        ctrlKey: keys.includes('Ctrl'),
        altKey: keys.includes('Alt'),
        metaKey: keys.includes('Meta'),
      },
      shortcut,
    ),
  )
  expect(held.join(', ')).toBe(expected)
})
