// What people have written outlives a disk without any room, whatever their browser would make of it.
import { mkdirSync, readdirSync, rmSync, truncateSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { freeRoom } from '../../src/main/desktop/shell/database-copies'
import { findEmptyProfiles } from '../../src/main/desktop/shell/previous-browser'
import { TestId } from '../../src/renderer/ui/test-ids'
import { launch, PAGE_READY, startProgram } from './program'
import { emptyDisk, fillDisk, mountSmallDisk } from './small-disk'
import { storeChats } from './stored-chats'

/**
 * The path is relative to the user data folder. Both the truncated database and the deleted Local
 * Storage lie below it.
 */
const DATABASES = 'web-view/Default'

test('a full disk is named, and chats and drafts, though damaged, are there as soon as it has room', async ({
  skip,
}) => {
  // With skip passed in, the test can be left out where no such disk can be mounted.
  const disk = mountSmallDisk(skip)
  const userData = join(disk, 'data')
  const before = await startProgram({ userData })
  await storeChats(before.page, [{ name: 'Plans' }, { name: 'Trips' }])
  await before.page.getByTestId(TestId.chat.messageInput).fill('Half a question')
  await before.stop()
  const chats = join(userData, DATABASES, 'IndexedDB/http_parlane.localhost_0.indexeddb.leveldb')
  // The newest log keeps its first 1000 bytes and loses the rest. If no log were found, String
  // would give the name "undefined" and truncateSync would throw, so the test can't go on with
  // undamaged data.
  truncateSync(join(chats, String(readdirSync(chats).find(name => name.endsWith('.log')))), 1000)
  // Without force this throws if the folder is absent, which proves that there was something to
  // lose.
  rmSync(join(userData, DATABASES, 'Local Storage'), { recursive: true })

  const env = { TMPDIR: join(disk, 'tmp') } // most people have a single disk
  mkdirSync(env.TMPDIR)
  fillDisk(disk)
  // Killed as soon as its page is ready, the program has no chance to tidy up, and the next start
  // meets what it left on the full disk.
  const killed = launch({ userData, env })
  await killed.output(PAGE_READY)
  await killed.end('SIGKILL')
  const { page, log, stop } = await startProgram({ userData, env })
  await page.getByText('Your disk is full').waitFor()
  emptyDisk(disk)
  // The log has to show the ready line twice: once for the page that names the full disk, and once
  // more after room was made, without a restart by hand.
  await expect.poll(() => log().match(new RegExp(PAGE_READY, 'g'))).toHaveLength(2)
  await stop()

  // The same again, now after an orderly stop, and this time room comes back while no program
  // runs.
  fillDisk(disk)
  const killedAgain = launch({ userData, env })
  await killedAgain.output(PAGE_READY)
  await killedAgain.end('SIGKILL')
  emptyDisk(disk)

  const after = await startProgram({ userData })
  await after.page.getByTestId(TestId.sidebar.sessionItem).getByText('Trips').waitFor()
  await expect.poll(() => after.page.getByTestId(TestId.chat.messageInput).inputValue()).toBe('Half a question')
  await after.stop()
  // Neither the full disk nor the kills may leave an empty profile behind.
  expect(findEmptyProfiles(userData)).toEqual([])
})

test('a disk that can hold no more files has no room, however much of it is free', ({ skip }) => {
  expect(freeRoom(mountSmallDisk(skip, '-N', '50'))).toBe(0)
})
