/** Whether the system has a sheet through which people can pass this file on. */
export const canShareFile = (file: File): boolean => navigator.canShare?.({ files: [file] }) ?? false

/** False where it has none. */
export async function shareFile(file: File): Promise<boolean> {
  if (!canShareFile(file)) return false
  await navigator.share({ files: [file], title: file.name })
  return true
}
