/*
 * Checks by row ids alone that headings appear only when a chat is pinned, and that the second
 * heading needs an unpinned chat as well.
 */
import { expect, test } from 'vitest'
import { toListRows } from './list-rows'

const chat = (id: string, starred?: boolean) => ({ id, name: id, starred, sortOrder: 0, createdAt: 0 })

test.each([
  ['none', [], []],
  ['no pinned ones', [chat('a'), chat('b', false)], ['a', 'b']],
  ['only pinned ones', [chat('a', true)], ['section:pinned', 'a']],
  ['both', [chat('a', true), chat('b')], ['section:pinned', 'a', 'section:chats', 'b']],
])('headings for %s', (_, chats, ids) => expect(toListRows(chats).map(({ id }) => id)).toEqual(ids))
