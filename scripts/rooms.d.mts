/**
 * Types the checks that work on the paths and text handed to them, without reading files.
 */
export function findForbiddenImports(path: string, text: string): string[]
export function findCircles(imports: readonly (readonly [from: string, to: string])[]): string[][]
export function listServiceUses(files: readonly (readonly [path: string, text: string])[]): [from: string, to: string][]
export function listDescribedRooms(text: string): string[]
