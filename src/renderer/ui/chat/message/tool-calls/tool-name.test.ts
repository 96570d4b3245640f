/*
 * Pins the titles that `getToolName` gives for tool names and arguments in good and bad shape.
 */
import { expect, test } from 'vitest'
import { getToolName } from './tool-name'

// An `argv` of strings wins over `command` even when it is empty, while `['chats', 1]` fails the
// schema and leaves `command` to decide. `whoami now` matches the entry `whoami …`, but `account
// delete` finds neither its own entry nor an `account …`, so the general name remains. An unclosed
// quote also ends there.
test.each<[string, unknown, string]>([
  ['sandbox_ls', { command: 'chats list' }, 'List Directory'],
  ['mcp__files__list', undefined, 'mcp__files__list'],
  ['constructor', undefined, 'constructor'],
  ['parlane_cli', { argv: ['PARLANE', 'Chats', 'LIST'] }, 'Conversation List'],
  ['parlane_cli', { command: `parlane image generate --prompt "a 'red' \\" fish"` }, 'Generate images'],
  ['parlane_cli', { command: `'chats' "re"ad\\ ` }, 'Parlane'],
  ['parlane_cli', { command: `'chats' "re"ad` }, 'Read Conversation'],
  ['parlane_cli', { command: 'image' }, 'Parlane'],
  ['parlane_cli', { argv: ['chats', 'read'], command: 'settings list' }, 'Read Conversation'],
  ['parlane_cli', { argv: [], command: 'settings list' }, 'Parlane'],
  ['parlane_cli', { argv: ['chats', 1], command: 'settings list' }, 'List Settings'],
  ['parlane_cli', { command: "chats list 'it" }, 'Parlane'],
  ['parlane_cli', { command: 'account' }, 'Account Status'],
  ['parlane_cli', { command: 'account delete' }, 'Parlane'],
  ['parlane_cli', { command: 'whoami now' }, 'Account Status'],
  ['parlane_cli', 'chats list', 'Parlane'],
])('%s with %j is called %s', (toolName, args, title) => expect(getToolName(toolName, args)).toBe(title))
