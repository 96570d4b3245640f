/** By its first bytes: a file of an archive, an empty one, or one of several parts. Any other may be a backup of old. */
export async function isZipBackupFile(file: Blob): Promise<boolean> {
  const [p, k, ...kind] = new Uint8Array(await file.slice(0, 4).arrayBuffer())
  return p === 0x50 && k === 0x4b && ['3,4', '5,6', '7,8'].includes(kind.join())
}
