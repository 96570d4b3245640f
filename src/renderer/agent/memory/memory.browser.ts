/*
 * Exercises the agent's saved facts and its soul text, with a map in place of the real storage.
 * Before each test the map is emptied and both storage calls are pointed at it, so a test can
 * plant raw records under a key or look at what was saved. Some tests start calls together on
 * purpose, since each change reads the old value and then writes a new one, and overlapping
 * changes could lose one another.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { extractSoulContent } from '../../core/agent-texts/identity'
import { storage } from '../../platform/storage'
import {
  addMemoryForScope,
  copilotScope,
  deleteMemoryForScope,
  GLOBAL_SCOPE,
  importMemories,
  listMemoriesForScope,
  retireCopilotMemories,
} from './memories'
import { withAgentPersonaLocks } from './mutation-lock'
import { readSoul, updateSoul, writeSoul } from './soul'

let stored: Map<string, unknown>

beforeEach(() => {
  stored = new Map()
  vi.spyOn(storage, 'getItem').mockImplementation(async (key, initial) => {
    // A first read also saves its initial value. Otherwise readSoul would build a new template
    // with a new Date.now() each time, and two reads of an untouched soul could differ in
    // updatedAt.
    if (!stored.has(key) && initial !== null) stored.set(key, initial)
    return (stored.get(key) ?? initial) as typeof initial
  })
  vi.spyOn(storage, 'setItemNow').mockImplementation(async (key, value) => void stored.set(key, value))
})

const contents = async (scope = GLOBAL_SCOPE) => (await listMemoriesForScope(scope)).map(({ content }) => content)

test('two facts that are told at once are both kept', async () => {
  const poet = copilotScope('poet')
  await Promise.all([
    ...['Likes tea', ' Lives in Oslo '].map(fact => addMemoryForScope(GLOBAL_SCOPE, fact)),
    ...['Writes in verse', 'Hates rhymes'].map(fact => addMemoryForScope(poet, fact)),
  ])
  expect(await contents()).toEqual(['Likes tea', 'Lives in Oslo'])
  expect(await contents(poet)).toEqual(['Writes in verse', 'Hates rhymes'])
})

test('a fact that is empty, too long, known or one too many is refused in words that a model understands', async () => {
  // With 99 entries there is room for one more: "New" becomes the hundredth and yields true, so
  // "Newer" meets the limit. "Fact 5" repeats the entry m5.
  stored.set(
    'agent-memories',
    Array.from({ length: 99 }, (_, id) => ({ id: `m${id}`, content: `Fact ${id}`, createdAt: id })),
  )
  const refusals = []
  for (const fact of [' ', 'x'.repeat(1001), 'Fact 5', 'New', 'Newer']) {
    const addition = await addMemoryForScope(GLOBAL_SCOPE, fact)
    refusals.push(addition.ok || addition.error)
  }
  expect(refusals).toEqual([
    'Memory content is empty.',
    'Memory content exceeds 1000 characters. Save a shorter fact.',
    'An identical memory already exists.',
    true,
    'Memory limit of 100 entries reached. Delete stale entries with delete_memory first.',
  ])
})

test('a damaged entry costs no other one', async () => {
  // Entry b lacks both content and createdAt. The addition below rewrites the list, and entry a
  // must survive that as well.
  stored.set('agent-memories', [{ id: 'a', content: 'Likes tea', createdAt: 1 }, { id: 'b' }])
  expect(await contents()).toEqual(['Likes tea'])
  await addMemoryForScope(GLOBAL_SCOPE, 'Lives in Oslo')
  expect(await contents()).toEqual(['Likes tea', 'Lives in Oslo'])
})

test('an import takes each fact once, and gives each an id of its own', async () => {
  // The first two random numbers are equal, so ids that rested on them alone would clash.
  vi.spyOn(Math, 'random').mockReturnValueOnce(0.5).mockReturnValueOnce(0.5)
  expect(await importMemories(['A', '', 'A', 'x'.repeat(1001), 'B'])).toEqual({
    imported: 2,
    skippedDuplicate: 1,
    skippedEmpty: 1,
    skippedTooLong: 1,
    skippedLimit: 0,
  })
  const entries = await listMemoriesForScope(GLOBAL_SCOPE)
  expect(new Set(entries.map(({ id }) => id)).size).toBe(2)
  expect(await deleteMemoryForScope(GLOBAL_SCOPE, entries[0]?.id ?? '')).toBe(true)
  expect(await deleteMemoryForScope(GLOBAL_SCOPE, entries[0]?.id ?? '')).toBe(false)
  expect(await contents()).toEqual(['B'])
})

test('a reply that still runs can’t bring back the memory of a deleted copilot', async () => {
  // The scope is taken before the deletion, as a running reply would hold it. It stays refused
  // afterwards, while a scope made anew for the same id is accepted.
  const before = copilotScope('poet')
  await addMemoryForScope(before, 'Hates rhymes')
  const [, late] = await Promise.all([retireCopilotMemories('poet'), addMemoryForScope(before, 'Late')])
  expect(late).toMatchObject({ ok: false, error: expect.stringContaining('has been deleted') })
  expect(stored.get('copilot-memories')).toEqual({})
  expect(await addMemoryForScope(copilotScope('poet'), 'Again')).toMatchObject({ ok: true })
})

test('the soul begins as a template that says nothing yet, and an edit may refuse', async () => {
  const soul = await readSoul()
  expect(extractSoulContent(soul.content)).toBe('')
  expect(soul.content).toMatch(/^# Soul\n\n> .+\n> .+\n\n## Personality & Tone\n\n<!-- .+ -->\n\n## Principles\n/)
  expect(await updateSoul(() => ({ error: 'Not found' }))).toEqual({ error: 'Not found' })
  expect(await readSoul()).toEqual(soul)
  // Stored text is cut at MAX_STORED_SOUL_CHARS, twice what a prompt takes, so 40,000 characters
  // become 32,000.
  await writeSoul('x'.repeat(40_000))
  expect((await readSoul()).content).toHaveLength(32_000)
  expect(
    extractSoulContent(((await updateSoul(() => 'Be kind')) as { record: { content: string } }).record.content),
  ).toBe('Be kind')
})

test('who replaces all of it has it alone, and a failure holds up nobody', async () => {
  const order: string[] = []
  let adding: Promise<unknown> | undefined
  const replacing = withAgentPersonaLocks(async () => {
    // Started but not awaited: the addition needs a lock that this task holds, so waiting for it
    // here would never end. The 20 ms give it time to slip in early if the lock did not hold.
    adding = addMemoryForScope(GLOBAL_SCOPE, 'A').then(() => order.push('added'))
    await new Promise(resolve => setTimeout(resolve, 20))
    order.push('replaced')
    throw new Error('No')
  })
  await expect(replacing).rejects.toThrow('No')
  // Set by now, because the task has run before its rejection arrives. The addition goes through
  // although the task ahead of it in the queue threw.
  await adding
  expect(order).toEqual(['replaced', 'added'])
})
