/** Between which versions a step has failed, or the move of all data: what is stored is still of the first one. */
export interface MigrationErrorContext {
  configVersion: number
  targetConfigVersion: number
}

const migrationErrorContexts = new WeakMap<Error, MigrationErrorContext>()

/** A failure of the action says which step it was, for `getMigrationErrorContext`. */
export async function withMigrationErrorContext<Result>(
  context: MigrationErrorContext,
  action: () => Promise<Result>,
): Promise<Result> {
  try {
    return await action()
  } catch (thrown) {
    const error = thrown instanceof Error ? thrown : new Error(String(thrown))
    migrationErrorContexts.set(error, context)
    throw error
  }
}

export function getMigrationErrorContext(error: unknown): MigrationErrorContext | undefined {
  return error instanceof Error ? migrationErrorContexts.get(error) : undefined
}
