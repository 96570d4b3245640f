/** There is no room for a write; what was stored before is as it was. Callers know it by its name. */
export class StorageFullError extends Error {
  override readonly name = 'QuotaExceededError'

  constructor(cause: unknown) {
    super(
      'Storage is full. Delete some old conversations or large attachments, or free up device space, then try again.',
      { cause },
    )
  }
}

/** The browser cannot open a database. Nothing was written to it. */
export class StorageUnreadableError extends Error {
  override readonly name = 'StorageUnreadableError'

  constructor(cause: unknown) {
    super(
      'Parlane cannot read its storage. Your data was left as it is. Restart Parlane; if this goes on, check the disk.',
      { cause },
    )
  }
}

/** The same failure with a message that tells a person what to do, where there is one. */
export function explainStorageError(error: unknown): unknown {
  const full = error instanceof Error && error.name === 'QuotaExceededError' && !(error instanceof StorageFullError)
  return full ? new StorageFullError(error) : error
}
