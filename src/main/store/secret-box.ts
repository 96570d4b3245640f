import { createCipheriv, createDecipheriv, createHash, randomBytes } from 'node:crypto'

const ALGORITHM = 'aes-256-gcm'
const IV_LENGTH = 12
const TAG_LENGTH = 16
const SEALED = /^sealed:([\da-f]{16}):([\w-]+)$/

/** Encrypts texts with the first of its keys and opens those of all of them. */
export class SecretBox {
  private readonly keys: { id: string; key: Uint8Array }[]

  constructor(keys: readonly Uint8Array[]) {
    this.keys = keys.map(key => ({ id: keyId(key), key }))
  }

  seal(text: string): string {
    const current = this.keys[0]
    if (!current) throw new Error('There is no key to encrypt with')
    const iv = randomBytes(IV_LENGTH)
    const cipher = createCipheriv(ALGORITHM, current.key, iv)
    const bytes = Buffer.concat([iv, cipher.update(text, 'utf8'), cipher.final(), cipher.getAuthTag()])
    return `sealed:${current.id}:${bytes.toString('base64url')}`
  }

  /** Plain text comes back as it is; null when the key is gone or the text was damaged. */
  open(text: string): string | null {
    const [, id, encoded] = SEALED.exec(text) ?? []
    if (!id || !encoded) return text
    const key = this.keys.find(known => known.id === id)?.key
    if (!key) return null
    const bytes = Buffer.from(encoded, 'base64url')
    try {
      const decipher = createDecipheriv(ALGORITHM, key, bytes.subarray(0, IV_LENGTH), { authTagLength: TAG_LENGTH })
      decipher.setAuthTag(bytes.subarray(-TAG_LENGTH))
      return decipher.update(bytes.subarray(IV_LENGTH, -TAG_LENGTH), undefined, 'utf8') + decipher.final('utf8')
    } catch {
      return null
    }
  }
}

/** Names a key without telling it. */
export function keyId(key: Uint8Array): string {
  return createHash('sha256').update(key).digest('hex').slice(0, 16)
}

export function isSealed(value: unknown): value is string {
  return typeof value === 'string' && SEALED.test(value)
}
