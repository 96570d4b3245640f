const paths = new WeakMap<File, string>()

/** Keeps the path of a picked file with the file and returns it. */
export function rememberFileNativePath(file: File, path: string): string {
  if (path) paths.set(file, path)
  return path
}

/** "" for a file whose path nobody has asked for yet, or that has none. */
export function getKnownFilePath(file: File): string {
  return paths.get(file) ?? ''
}
