// What the store's endurance test writes: every text tells its version and whether it is whole.
import { createHash } from 'node:crypto'

export const soakKey = createHash('sha256').update('soak').digest()
/** An entry that is encrypted as a whole. */
export const SECRET = 'kept-aside'
export const BLOB_KEYS = ['picture:One', 'picture:one', `link:https://site.example/${'long/'.repeat(60)}`]

export const settingsOf = (version: number) => ({
  fontSize: version,
  providers: {
    orvenna: { apiKey: `in-clear-${version}`, models: Array.from({ length: version % 500 }, () => 'model') },
  },
})

export const isRemoval = (version: number) => version % 5 === 0

export function blobText(version: number): string {
  const text = `${version}:`.padEnd(10 + ((version * 7919) % 300_000), 'ä')
  return `${text}:${createHash('sha256').update(text).digest('hex')}`
}
