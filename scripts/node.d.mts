/**
 * Gives TypeScript callers the type of the PATH helper.
 */
export function withoutFoldersOfNpm(path: string): string
