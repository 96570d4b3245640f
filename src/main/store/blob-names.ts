// Blob keys may hold any character and differ in capitals only; file names may not.
import { createHash } from 'node:crypto'

const LONGEST_NAME = 200
/** Windows keeps these names for devices. */
const RESERVED = /^(con|prn|aux|nul|com\d|lpt\d)$/
const HASHED = '%%'

/** The file of a blob. A key that is too long for a name gets a hash, and a second file that holds the key. */
export function blobFileName(key: string): string {
  const name = [...Buffer.from(key)].map(escapeByte).join('')
  if (!name || name.length > LONGEST_NAME) return HASHED + createHash('sha256').update(key).digest('hex')
  return RESERVED.test(name) ? `%${name.charCodeAt(0).toString(16)}${name.slice(1)}` : name
}

export function isHashedName(name: string): boolean {
  return name.startsWith(HASHED)
}

/** The key of a file that has no hash for a name; null for one that others have put there. */
export function blobKey(name: string): string | null {
  try {
    const key = decodeURIComponent(name)
    return blobFileName(key) === name ? key : null
  } catch {
    return null // "%" begins no escape in it
  }
}

function escapeByte(byte: number): string {
  const character = String.fromCharCode(byte)
  return /[a-z\d_-]/.test(character) ? character : `%${byte.toString(16).padStart(2, '0')}`
}
