/**
 * Types the browser search for TypeScript callers; undefined means nothing was found.
 */
export function findProgram(name: string): string | undefined
export function findChromium(): string | undefined
