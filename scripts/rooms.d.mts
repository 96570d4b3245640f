export function findForbiddenImports(path: string, text: string): string[]
