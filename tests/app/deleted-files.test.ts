// Files that nobody refers to any more, in the real window.
import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { TestId } from '../../src/renderer/ui/test-ids'
import { startModelService } from '../services/model-service'
import { WAYS } from './attach-files'
import { ChatPage, preferPlainChats } from './chat-page'
import { startProgram } from './program'
import { fillDisk, mountSmallDisk } from './small-disk'

/**
 * Written out as bytes for one file that goes both into the chat to be deleted and into the draft,
 * so the same picture is stored once for each.
 */
const PICTURE = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

test('the files of a deleted chat go with the next search, those of others and of a draft stay', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'parlane-files-'))
  // Vitest runs these hooks last registered first: the program stops, then the service closes, and
  // only then is the folder removed that holds the program's data.
  onTestFinished(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }))
  const service = await startModelService()
  onTestFinished(() => service.close())
  const userData = join(folder, 'data')
  const { page, stop } = await startProgram({ userData, env: { PARLANE_ORVENNA_ORIGIN: service.origin } })
  onTestFinished(stop)
  // The page's clock has to be taken over before the test can jump ahead in time further down.
  await page.clock.install()
  await preferPlainChats(page)
  const write = (name: string, content: string | Uint8Array) => {
    writeFileSync(join(folder, name), content)
    return join(folder, name)
  }
  const chat = new ChatPage(page)
  // Each call begins at the home page and so makes a chat of its own. It returns once there is a
  // reply that is no longer being generated, as a chat still at work could change the files.
  const send = async (...files: string[]) => {
    await chat.goHome()
    await WAYS.drop(page, files)
    await chat.send('What is this?')
    await chat.see(messages => messages.length > 1 && !messages.at(-1)?.generating)
  }
  const picture = write('heron.png', Buffer.from(PICTURE, 'base64'))
  await send(write('both.txt', 'In two chats'))
  // The second chat gets both.txt by the path of the first, so after the deletion one chat still
  // refers to it.
  await send(write('deleted.txt', 'In one'), join(folder, 'both.txt'), picture)
  await page.getByTestId(TestId.session.headerMenuTrigger).click()
  await page.getByTestId(TestId.session.delete).click()
  await page.getByTestId(TestId.session.deleteConfirm).click()
  await chat.goHome()
  await WAYS.drop(page, [write('draft.txt', 'Not sent'), picture])

  // Stored names are URI-encoded, and are cut down to what the test knows: "picture%3aold" would
  // become "picture". A name that fits neither form stays as undefined and makes the comparison
  // fail. Sorting makes the order of the folder irrelevant.
  const listFiles = () =>
    readdirSync(join(userData, 'parlane-blobs'))
      .map(name => /[\w-]+\.txt|^picture/.exec(decodeURIComponent(name))?.[0])
      .sort()
  const kept = ['both.txt', 'draft.txt', 'picture']
  // Five entries for six attachments: both.txt is stored once for two chats, while the picture is
  // there twice.
  await expect.poll(listFiles).toEqual([...kept, 'deleted.txt', 'picture'].sort())
  // Eleven minutes, in Playwright's form of minutes and seconds. Timers that fall due in that span
  // fire.
  await page.clock.fastForward('11:00')
  await expect.poll(listFiles).toEqual(kept)
})

test('a file that is attached on a full disk takes the room of what nobody needs', async ({ skip }) => {
  const disk = mountSmallDisk(skip)
  const userData = join(disk, 'data')
  // No chat knows this entry, since it is laid down before the program first starts.
  const unneeded = join(userData, 'parlane-blobs', 'picture%3aold')
  mkdirSync(dirname(unneeded), { recursive: true })
  writeFileSync(unneeded, Buffer.alloc(20_000_000))
  const { page, stop } = await startProgram({ userData })
  // Lies outside the small disk, so that writing it takes none of the room that the test measures
  // out.
  const file = join(tmpdir(), `${basename(disk)}.txt`)
  onTestFinished(() => rmSync(file))
  onTestFinished(stop)
  // 17 bytes times 600,000 make 10.2 MB: more than the 6 MB given to fillDisk, but less than the
  // 20 MB of the unneeded entry.
  writeFileSync(file, 'The heron stood.\n'.repeat(600_000))

  await page.getByTestId(TestId.chat.messageInput).waitFor()
  fillDisk(disk, 6_000_000) // The program's reserve leaves more, without which the browser could not read its database.
  await WAYS.drop(page, [file])
  await page.getByRole('button', { name: ': Parser: Local' }).waitFor()
  expect(existsSync(unneeded)).toBe(false)
})
