/** The disk is to blame, not what was to be read or written. */
export abstract class StorageFailure extends Error {}

/** There is no room for a write; what was stored before is as it was. Callers know it by its name. */
export class StorageFullError extends StorageFailure {
  override readonly name = 'QuotaExceededError'

  constructor(cause: unknown) {
    super(
      'Storage is full. Delete some old conversations or large attachments, or free up device space, then try again.',
      { cause },
    )
  }
}

/** The disk is so full that the page has not been given what it has stored. It is once there is room. */
export class NoRoomToStartError extends Error {
  override readonly name = 'NoRoomToStartError'

  /** That must be free. */
  constructor(readonly bytes: number) {
    super(`The disk is full: ${bytes} bytes must be free`)
  }
}

/** The browser cannot open a database. Nothing was written to it. */
export class StorageUnreadableError extends StorageFailure {
  override readonly name = 'StorageUnreadableError'

  constructor(cause: unknown) {
    super(
      'Parlane cannot read its storage. Your data was left as it is. Free up some space and restart Parlane; if this goes on, check the disk.',
      { cause },
    )
  }
}

/** The browser could not write, and does not say why. What was stored before is as it was. */
export class StorageWriteError extends StorageFailure {
  override readonly name = 'StorageWriteError'

  constructor(cause: unknown) {
    super('Parlane cannot save to your disk. Free up some space, then try again; if this goes on, check the disk.', {
      cause,
    })
  }
}

/** The same failure with a message that tells a person what to do, where there is one. */
export function explainStorageError(error: unknown): unknown {
  if (!(error instanceof Error) || error instanceof StorageFullError) return error
  if (error.name === 'QuotaExceededError' || NO_ROOM.test(error.message)) return new StorageFullError(error)
  return FAILED_BY_THE_DISK.test(`${error.name}: ${error.message}`) ? new StorageWriteError(error) : error
}

/** As the browser says it, and as the main process. */
const NO_ROOM = /NO_SPACE|ENOSPC|EDQUOT/
/** A value of more than 64 KB is a file of its own, and says less when it fails. */
const FAILED_BY_THE_DISK = /^UnknownError|^AbortError|IO ?Error|connection is clos|\b(EIO|EROFS)\b/

/** Resolves when all that the writes of a transaction have changed is on disk, and fails with the reason. */
export async function finishWrites<Result>(writes: Promise<Result>, done: Promise<void>): Promise<Result> {
  try {
    const [result] = await Promise.all([writes, done])
    return result
  } catch (error) {
    // The write itself knows only that its transaction was aborted.
    const isAborted = error instanceof DOMException && error.name === 'AbortError'
    throw isAborted ? await done.then(() => error).catch(reason => reason) : error
  }
}
