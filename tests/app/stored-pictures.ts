// Puts requests for pictures into the history, as if people had made them.
import type { Page } from 'playwright'
import type { ImageGeneration } from '../../src/shared/session/image-generation'

export async function storePictureRecords(page: Page, records: readonly ImageGeneration[]): Promise<void> {
  await page.evaluate(async records => {
    // Does not wait for the program to make the database. If there is none yet, it is made here
    // with the store and index that the records need.
    const opened = indexedDB.open('parlane-image-generation', 1)
    opened.onupgradeneeded = () =>
      opened.result.createObjectStore('records', { keyPath: 'id' }).createIndex('createdAt', 'createdAt')
    await new Promise(done => opened.addEventListener('success', done, { once: true }))
    const writing = opened.result.transaction('records', 'readwrite')
    // The ids must be new to the history, since `add` refuses one that is already there.
    for (const record of records) writing.objectStore('records').add(record)
    // Waits for the commit, so that whoever reads next finds the records.
    await new Promise(done => writing.addEventListener('complete', done, { once: true }))
    opened.result.close()
  }, records)
}

export async function readPictureRecords(page: Page): Promise<ImageGeneration[]> {
  return page.evaluate(async () => {
    const opened = indexedDB.open('parlane-image-generation')
    await new Promise(done => opened.addEventListener('success', done, { once: true }))
    // The records come sorted by their key, the `id`, and not by the time they were made.
    const read = opened.result.transaction('records').objectStore('records').getAll()
    await new Promise(done => read.addEventListener('success', done, { once: true }))
    opened.result.close()
    return read.result
  })
}
