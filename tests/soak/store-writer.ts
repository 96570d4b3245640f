// Writes settings and blobs without end and tells of each write when it begins and when it is confirmed.
// store.soak.ts starts it and kills it.
import { writeSync } from 'node:fs'
import { SecretBox } from '../../src/main/store/secret-box'
import { Store } from '../../src/main/store/store'
import { BLOB_KEYS, blobText, isRemoval, SECRET, settingsOf, soakKey } from './store-writes'

const [folder = '', next = '1'] = process.argv.slice(2)
const store = new Store(folder, new SecretBox([soakKey]))
let version = Number(next)

const report = (event: 'begins' | 'confirmed', key: string, number: number) => {
  writeSync(1, `${event} ${number} ${key}\n`) // at once, or a confirmation could die with us
}

async function writeOn(key: string, write: (number: number) => Promise<void>): Promise<never> {
  for (;;) {
    const number = version++
    report('begins', key, number)
    await write(number)
    report('confirmed', key, number)
  }
}

void writeOn('settings', number => store.set('settings', settingsOf(number)))
void writeOn(SECRET, number => store.set(SECRET, number))
for (const key of BLOB_KEYS) {
  void writeOn(key, number =>
    isRemoval(number) ? store.blobs.delStoreBlob(key) : store.blobs.setStoreBlob(key, blobText(number)),
  )
}
