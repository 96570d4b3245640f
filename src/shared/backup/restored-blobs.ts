import { z } from 'zod'

/** Of a key under which a file of the backup once was: there is none, the very same, or another. */
export type BlobState = 'free' | 'same' | 'taken'

/** A file of the backup, by its id, and the keys under which it is to be stored. */
export const BlobCopySchema = z.object({ resourceId: z.string(), keys: z.array(z.string()) })
export type BlobCopy = z.infer<typeof BlobCopySchema>
