import { expect, test } from 'vitest'
import { RendererModelStorageAdapter } from './storage-adapter'

const blobs = new Map([
  ['bare', 'QUJD'],
  ['empty', ''],
])
const storage = new RendererModelStorageAdapter(
  { getBlob: async key => blobs.get(key) ?? null, setBlob: async (key, text) => void blobs.set(key, text) },
  kind => `picture:${kind}:1`,
)

test('a picture that a model sent comes back as it was', async () => {
  const key = await storage.saveImage('response', 'data:image/jpeg;base64,QUJD')
  expect(key).toBe('picture:response:1')
  expect(await storage.getImage(key)).toBe('data:image/jpeg;base64,QUJD')
})

test.each([
  ['https://pictures.example/a.png', 'https://pictures.example/a.png'],
  ['bare', 'data:image/png;base64,QUJD'],
  ['empty', ''],
  ['missing', ''],
])('%s is read as "%s"', async (key, text) => expect(await storage.getImage(key)).toBe(text))
