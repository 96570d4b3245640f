/*
 * Plays several page starts against one local storage, to check which chats may load by themselves
 * after a page stopped in the middle of loading one. Each coordinator stands for one page and
 * holds its own active attempt and wish to retry. The in-flight mark and the list of failed chats
 * pass between them through local storage. A page that never settles its attempt plays the one
 * that stopped.
 */
import { getDefaultStore } from 'jotai'
import { beforeEach, expect, test } from 'vitest'
import { storage } from '../storage'
import { currentSessionIdAtom } from './current-session'
import { recallLatestEntries } from './kept-twice'
import { SessionStartupRecoveryCoordinator } from './session-startup-recovery'

beforeEach(() => localStorage.clear())

/** What the page that comes after the present one has. */
function startPage() {
  const recovery = new SessionStartupRecoveryCoordinator()
  recovery.promotePreviousAttempt()
  return recovery
}

test('a chat whose loading stops the page waits until people try it again, and does so until it succeeds', () => {
  const first = startPage()
  first.begin('fine')
  first.settle('fine')
  first.begin('huge')
  // The mark names this chat already, but an attempt of the page's own needs no recovery.
  expect(first.getLoadTarget('huge')).toBe('huge')

  const second = startPage()
  expect([second.getLoadTarget('huge'), second.getLoadTarget('fine')]).toEqual([null, 'fine'])
  second.retry('huge')
  expect(second.getLoadTarget('huge')).toBe('huge')
  second.begin('huge')

  const third = startPage()
  expect([third.shouldSkipAutoRestore('huge'), third.shouldSkipAutoRestore('huge')]).toEqual([true, true])
  third.retry('huge')
  // Leaving takes back only the wish to retry. The chat is still listed as failed, so its target
  // is null again.
  third.leave('huge')
  expect(third.getLoadTarget('huge')).toBeNull()
  third.retry('huge')
  third.begin('huge')
  third.settle('huge')
  expect(startPage().getLoadTarget('huge')).toBe('huge')
})

test('whoever leaves in good order, deletes or archives a chat hears no more of it', () => {
  const page = startPage()
  page.begin('left')
  page.abandonAll()
  for (const id of ['deleted', 'archived']) page.fail(id)
  page.forget(['deleted'])
  getDefaultStore().set(currentSessionIdAtom, 'archived')
  page.completeArchive('archived')
  expect(getDefaultStore().get(currentSessionIdAtom)).toBeNull()
  const next = startPage()
  expect(['left', 'deleted', 'archived'].filter(id => next.isRecoveryRequired(id))).toEqual([])
})

test('a chat that was there stays sound, though the browser had not brought that to disk', async () => {
  const page = startPage()
  page.begin('fine')
  // Plays a disk that lags behind: the copy still holds the mark that settling removes. After it
  // is put back, recalling the latest entries has to clear the mark again, or the next page would
  // count the chat as failed.
  const onDisk = { ...localStorage }
  page.settle('fine')
  await storage.flush()
  localStorage.clear()
  Object.assign(localStorage, onDisk)
  await recallLatestEntries()
  expect(startPage().getLoadTarget('fine')).toBe('fine')
})

test('the page for a new chat and damaged records keep nobody from a chat', () => {
  // The id of the chat that does not exist yet is refused before any mark is written.
  startPage().begin('new')
  expect(startPage().isRecoveryRequired('new')).toBe(false)
  localStorage.setItem('parlane.sessionStartupInflight', '{"sessionId":')
  // Entries that are no strings are dropped one by one, so "huge" still counts as failed.
  localStorage.setItem('parlane.sessionStartupFailed', '[1,"huge",null]')
  const page = startPage()
  expect(['fine', 'huge'].map(id => page.getLoadTarget(id))).toEqual(['fine', null])
})
