/*
 * Runs filters against a real vector store in a temporary folder and checks which records come
 * back, or with which message a filter is refused. Three records are written once before the tests
 * and then only read, so the cases do not depend on their order. Each case goes through
 * store.query, and with it through the translation of the filter, the building of the SQL and the
 * database.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { databaseProgram } from '../../../../../tests/services/database-program'
import { Databases } from '../../../database/databases'
import type { MetadataFilter } from './filter-translator'
import { LibSQLVector } from './libsql-vector'

/**
 * The values are near misses on purpose. A price is once the text '12' and once the number 10,
 * tags are a list, a single text or empty, and the title '505' would match '50%' if the percent
 * sign worked as a wildcard.
 */
const records: Record<string, object> = {
  news: { category: 'news', price: '12', title: 'MY Report 50%', tags: ['a', 'c'], a: { b: { c: 1 } } },
  blog: { category: 'blog', price: 10, title: '505', tags: 'b', sold: true, parts: [{ size: 1 }, { size: 7 }] },
  none: { category: null, tags: [], numbers: [3, 9], day: '2026-01-31T00:00:00.000Z' },
}

const folder = mkdtempSync(join(tmpdir(), 'parlane-filters-'))
const databases = new Databases(databaseProgram)
const store = new LibSQLVector(databases.open(join(folder, 'vectors.db'), async () => {}))
const indexName = 'places'

beforeAll(async () => {
  await store.createIndex({ indexName, dimension: 1 })
  const ids = Object.keys(records)
  // All records get the same vector, so their scores are equal and the filter alone decides what
  // is found.
  await store.upsert({ indexName, ids, vectors: ids.map(() => [1]), metadata: Object.values(records) as [] })
})
afterAll(async () => {
  // The databases stop before their folder is removed, since some systems refuse to delete a file
  // that is still open.
  await databases.stop()
  rmSync(folder, { recursive: true, maxRetries: 5 })
})

/**
 * With equal scores the order of the hits means nothing, so the ids are sorted before they are
 * compared. The default topK of 10 leaves room for all three records.
 */
const find = async (filter: MetadataFilter) =>
  (await store.query({ indexName, queryVector: [1], filter })).map(({ id }) => id).sort()

const all = ['blog', 'news', 'none']
// Some rows pin down rules that are easy to miss. `$contains` with a list needs just one match, so
// ['b', 'c'] finds the tags ['a', 'c']. `$elemMatch` wants one element that meets every condition:
// of [3, 9] only 9 is above 3, and it is not below 9, so nothing is found. An empty `$or` matches
// nothing, an empty `$and` everything.
test.each<[MetadataFilter, string[]]>([
  [{}, all],
  [{ category: 'news' }, ['news']],
  [{ category: null }, ['none']],
  [{ category: { $ne: null } }, ['blog', 'news']],
  [{ category: { $ne: 'news' } }, ['blog']], // what is missing differs from nothing
  [{ tags: ['a', 'b'] }, ['blog', 'news']],
  [{ tags: { $nin: ['a'] } }, ['blog', 'none']],
  [{ tags: { $in: [] } }, []],
  [{ tags: { $all: ['a', 'c'] } }, ['news']],
  [{ tags: { $contains: ['b', 'c'] } }, ['news']],
  [{ tags: { $size: 2 } }, ['news']],
  [{ a: { b: { c: 1 } } }, ['news']],
  [{ 'a.b': { c: { $lt: 2 } } }, ['news']],
  [{ price: { $gt: 10, $lte: 20 } }, ['news']],
  [{ price: { $not: { $gt: 10 } } }, ['blog']],
  [{ title: { $contains: 'report' } }, ['news']],
  [{ title: { $contains: '50%' } }, ['news']],
  [{ sold: true }, ['blog']],
  [{ day: new Date('2026-01-31') }, ['none']],
  [{ sold: { $exists: false } }, ['blog']],
  [{ parts: { $elemMatch: { size: { $gt: 5 } } } }, ['blog']],
  [{ numbers: { $elemMatch: { $gt: 3, $lt: 9 } } }, []],
  [{ numbers: { $elemMatch: { $gt: 3 } } }, ['none']],
  [{ $or: [{ category: 'blog' }, { price: { $gt: 11 } }] }, ['blog', 'news']],
  [{ $nor: [{ category: 'blog' }] }, ['news']],
  [{ $not: { category: 'blog' } }, ['news']],
  [{ $or: [{ $and: [{ category: 'news' }, { price: '13' }] }, { sold: true }] }, ['blog']],
  [{ $or: [] }, []],
  [{ $and: [] }, all],
])('%j finds %j', async (filter, ids) => {
  expect(await find(filter)).toEqual(ids)
})

// The text needs to be only a part of the message, so the case holds even when the store wraps the
// error in its own.
test.each<[MetadataFilter, string]>([
  [{ $gt: 5, a: { $regex: 'x' } }, 'Invalid top-level operator: $gt, Unsupported operator: $regex'],
  [{ a: { $or: [{ b: 1 }] } }, 'Logical operator $or cannot be used at field level: a.$or'],
  [{ $or: [{ $eq: 1 }] }, 'Logical operators must contain field conditions, not direct operators: $or'],
  [{ $not: {} }, '$not operator cannot be empty'],
  [{ a: { $elemMatch: 5 } }, '$elemMatch requires an object with conditions'],
  [{ 'a-b': 1 }, 'Invalid field key segment: a-b in a-b'],
  [{ a: /x/ }, 'Direct regex pattern format is not supported in LibSQL'],
])('%j is refused', async (filter, problem) => {
  await expect(find(filter)).rejects.toThrow(problem)
})
