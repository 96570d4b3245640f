/*
 * Runs the whole migration in a browser, from profiles of several old versions, with failing
 * writes and with old files that come back. Each test lays out its profile with `leaveBehind` and
 * then calls `start` as often as people would open the program. The stores and the file are shared
 * by all tests, which is why `leaveBehind` empties them first.
 */
import { omit } from 'es-toolkit'
import { expect, test, vi } from 'vitest'
import { repeatWhileEachWriteFails } from '../../../../tests/each-write-fails'
import { answers, doors, file } from '../../../../tests/page-writes'
import { createOlderData, OLD_KEYS, SHOWN_OLD_CHATS } from '../../../../tests/services/older-data'
import { platform } from '../desktop/platform'
import { storage } from '../storage'
import { migrate } from './migrate'

const list = platform.getSessionMetaStorage()
const images = platform.getImageGenerationStorage()

/** A profile as an older version has left it: all of it in the settings file. */
async function leaveBehind(data: object): Promise<void> {
  for (const key of await storage.getAllKeys()) await storage.removeItem(key)
  await list.clear()
  for (const { id } of (await images.getPage()).items) await images.delete(id)
  file.clear()
  for (const [key, value] of Object.entries(data)) file.set(key, value)
}

/** Resolves when the program would start again, or go on. */
async function start(): Promise<'again' | 'on'> {
  // `migrate` never resolves once it has asked for a relaunch, so waiting for it alone would hang.
  // The answer is put in place before `migrate` is called, and a failure of `migrate` rejects the
  // race.
  const again = new Promise<'again'>(resolve => {
    answers.relaunch = () => resolve('again')
  })
  return Promise.race([again, migrate().then(() => 'on' as const)])
}

/** The very first versions wrote no number. */
const unnumbered = omit(createOlderData(5), ['configVersion'])

// The versions enter the table of steps at different places: from 9, for example, the step from 7
// to 8 is not run.
test.each([
  ['0', unnumbered],
  ['5', createOlderData(5)],
  ['7', createOlderData(7)],
  ['9', createOlderData(9)],
])('whatever interrupts the way from version %s, the next start ends it', async (_, data) => {
  await repeatWhileEachWriteFails(doors, async attempt => {
    await leaveBehind(data)
    const failure = await attempt(start)
    // This start ends what the failed one has begun, and may itself end in a relaunch. Only the
    // start after it has to go on: it finds the current version number and returns at once.
    if (failure) await start() // The last steps need no new start of the program.
    expect(await start()).toBe('on')

    expect((await list.getAll()).map(({ name }) => name)).toEqual(SHOWN_OLD_CHATS)
    expect(await storage.getItem('session:old-2', null)).toMatchObject({
      messages: [{ content: 'What about Trips?' }, {}],
      settings: { provider: 'claude', modelId: 'claude-3-opus', temperature: 0.2 },
    })
    expect((await images.getPage()).items).toMatchObject([{ prompt: 'A heron', generatedImages: ['picture:heron'] }])
    // The chats have left the file; what stays are the keys that the main process needs, and the
    // note of the move.
    expect([...file.keys()].sort()).toEqual(['configVersion', 'configs', 'migrated', 'settings', 'windowState'])
    const { providers, fontSize, ...others } = file.get('settings') as Record<string, any>
    const keys = Object.values<{ apiKey?: string }>(providers).flatMap(({ apiKey }) => apiKey ?? [])
    expect([fontSize, keys]).toEqual([14, Object.values(OLD_KEYS)])
    // The keys have been moved and not copied: none is left in a field outside `providers`.
    expect(JSON.stringify(others)).not.toContain('sk-')
  })
})

// The first start may end with a relaunch, so two are needed to reach the finished state, both
// before the changes and after the old file is back.
test.each([5, 9] as const)(
  'a copy of the settings file of version %i that comes back takes nothing written since',
  async version => {
    await leaveBehind(createOlderData(version))
    await start()
    await start()
    const chat = await storage.getItem<object | null>('session:old-2', null)
    await storage.setItemNow('session:old-2', { ...chat, messages: [{ content: 'Since' }] })
    await list.update('old-2', { name: 'Renamed' })
    // Brings back the old version number together with the old chats, so the migration runs again.
    // `storeMissing` then leaves chats alone that are there, and the chat list takes only ids it
    // does not know.
    for (const [key, value] of Object.entries(createOlderData(version))) file.set(key, value)
    await start()
    await start()
    expect(await storage.getItem('session:old-2', null)).toMatchObject({ messages: [{ content: 'Since' }] })
    expect(await list.getById('old-2')).toMatchObject({ name: 'Renamed' })
  },
)

const countChats = async () => (await storage.getAllKeys()).filter(key => key.startsWith('session:')).length

test.each([
  ['zh-Hant', 11, '贪吃蛇(Artifact Example)'],
  ['de', 8, 'Snake Game (Artifact Example)'],
] as const)(
  'where the system speaks %s, a new user finds %i demo chats, and nobody does later',
  async (locale, count, last) => {
    // Settings without a version number and without chats: no old store is found, so this counts
    // as a new profile.
    await leaveBehind({ settings: { theme: 1 } })
    vi.spyOn(platform, 'getLocale').mockResolvedValue(locale)
    expect(await start()).toBe('on')
    const names = (await list.getAll()).map(({ name }) => name)
    expect([names[0], names.at(-1), names.length]).toEqual(['Just chat', last, count])

    // With all chats deleted, only the stored version number keeps the demo chats from coming
    // back: `migrate` returns before it looks for chats.
    for (const { id } of await list.getAll()) await storage.removeItem(`session:${id}`)
    await list.clear()
    expect(await start()).toBe('on')
    expect(await countChats()).toBe(0)
  },
)

// The list is empty here, so its total alone would allow the demo chats. The one stored key that
// begins with `session:` is what prevents them.
test('whoever has lost the settings file and the list of chats finds no demo chats among their own', async () => {
  await leaveBehind({})
  await storage.setItemNow('session:mine', { id: 'mine', name: 'Mine', messages: [] })
  await start()
  expect([await countChats(), await list.getAllTotal()]).toEqual([1, 0]) // the list is made anew later
})
