/*
 * Exercises the vector store against a real database file: search order and scores, the fixed
 * dimension of an index, changes to records and indexes, and the refusal of bad arguments. The
 * tests share the index `places` with its three records and must leave it unchanged, since later
 * ones count on its content. The test that changes records therefore works on an index of its own
 * and deletes it at the end.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { databaseProgram } from '../../../../../tests/services/database-program'
import { Databases } from '../../../database/databases'
import { LibSQLVector } from './libsql-vector'

const folder = mkdtempSync(join(tmpdir(), 'parlane-vectors-'))
const databases = new Databases(databaseProgram)
const store = new LibSQLVector(databases.open(join(folder, 'vectors.db'), async () => {}))
const indexName = 'places'

beforeAll(async () => {
  await store.createIndex({ indexName, dimension: 2 })
  // Only the first record is given metadata; the other two are stored with an empty object, which
  // the search below expects for north.
  await store.upsert({
    indexName,
    ids: ['east', 'north', 'west'],
    vectors: [[1, 0], [0, 2], [-1, 0]], // biome-ignore format: pairs
    metadata: [{ text: 'east' }],
  })
})
afterAll(async () => {
  await databases.stop()
  rmSync(folder, { recursive: true, maxRetries: 5 })
})

// The score depends on the angle alone: [3, 0] against [1, 0] gives 1, against [0, 2] it gives 0.
// West scores -1 and is left out, because a score has to be greater than the default minimum of
// -1.
test('the nearest come first, however long their vectors are', async () => {
  const east = { id: 'east', score: 1, metadata: { text: 'east' } }
  const north = { id: 'north', score: expect.closeTo(0), metadata: {} }
  expect(await store.query({ indexName, queryVector: [3, 0] })).toEqual([east, north]) // never the very opposite
  expect(await store.query({ indexName, queryVector: [3, 0], minScore: 0.5 })).toEqual([east])
  // North wins with 9 / √82, about 0.99, against 1 / √82, about 0.11, for east. With topK 1
  // nothing else may follow.
  const [first, ...others] = await store.query({ indexName, queryVector: [1, 9], topK: 1, includeVector: true })
  expect([first?.vector, others]).toEqual([[0, 2], []])
})

test('an index keeps its length, and a batch with another one is refused as a whole', async () => {
  // The index exists already, so this call succeeds and the dimension stays 2, not 5.
  await store.createIndex({ indexName, dimension: 5 })
  // The first vector fits and the second does not. The count of 3 further down shows that the
  // fitting one was not kept either.
  const vectors = [[1, 1], [1, 2, 3]] // biome-ignore format: pairs
  await expect(store.upsert({ indexName, vectors })).rejects.toMatchObject({
    id: 'LIBSQL_VECTOR_UPSERT_FAILED',
    message: expect.stringContaining('Vector dimension mismatch: Index "places" expects 2 dimensions but got 3'),
  })
  expect(await store.describeIndex({ indexName })).toEqual({ dimension: 2, count: 3, metric: 'cosine' })
  await store.validateExistingIndex(indexName, 2, 'cosine')
  const problem = 'Index "places" already exists with 2 dimensions, but 5 dimensions were requested'
  await expect(store.validateExistingIndex(indexName, 5, 'cosine')).rejects.toThrow(problem)
})

test('records are replaced, changed and deleted, and so are indexes', async () => {
  const other = { indexName: 'other' }
  await store.createIndex({ ...other, dimension: 1 })
  // Without ids the store makes them up and returns them in the order of the vectors.
  const [id = '', gone = ''] = await store.upsert({ ...other, vectors: [[1], [1]] })
  await store.upsert({ ...other, ids: [id], vectors: [[2]], metadata: [{ kept: 1 }] })
  // Only the vector changes here, so the metadata of the upsert before must survive. The score of
  // 1 in the result proves the change: the former vector [2] points the other way and would not be
  // found at all.
  await store.updateVector({ ...other, id, update: { vector: [-1] } })
  await store.deleteVector({ ...other, id: gone })
  const query = () => store.query({ ...other, queryVector: [-1] })
  expect(await query()).toEqual([{ id, score: 1, metadata: { kept: 1 } }])
  await store.truncateIndex(other)
  // Writing again after the truncation shows that the table is still there and takes records.
  await store.upsert({ ...other, vectors: [[1]] })
  expect(await store.listIndexes()).toEqual(['places', 'other'])
  await store.deleteIndex(other)
  // The second deletion finds no table and must still succeed.
  await store.deleteIndex(other)
  expect(await store.listIndexes()).toEqual(['places'])
  await expect(query()).rejects.toMatchObject({ id: 'LIBSQL_VECTOR_QUERY_FAILED' })
  await expect(store.describeIndex(other)).rejects.toThrow('Table other not found')
})

// Each case holds a function, so that its call starts within its own test and the rejection is
// caught there.
test.each([
  [
    'half a record',
    () => store.query({ indexName, queryVector: [1, 0], topK: 2.5 }),
    'topK must be a positive integer',
  ],
  ['no number', () => store.query({ indexName, queryVector: [1, Number.NaN] }), 'must be an array of finite numbers'],
  ['another length', () => store.query({ indexName, queryVector: [1] }), 'same length'],
  ['no change', () => store.updateVector({ indexName, id: 'east', update: {} }), 'No updates provided'],
  [
    'no dimension',
    () => store.createIndex({ indexName: 'none', dimension: 0 }),
    'Dimension must be a positive integer',
  ],
  ['a name with SQL in it', () => store.deleteIndex({ indexName: 'places; DROP TABLE places' }), 'Invalid index name'],
  ['a long name', () => store.deleteIndex({ indexName: 'a'.repeat(64) }), 'at most 63 characters'],
])('%s is refused', async (_, ask, problem) => {
  await expect(ask()).rejects.toThrow(problem)
})
