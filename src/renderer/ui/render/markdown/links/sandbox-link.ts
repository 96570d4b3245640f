/** Folders that models name as the place of their files, though there is no such place here. */
const PHANTOM_SANDBOX_PATH_PREFIXES = ['/mnt/data/', '/home/user/', '/home/sandbox/']

export interface SandboxLinkTarget {
  /** As it was written. */
  rawPath: string
  fileName: string
  /** Where the file may lie, the likeliest place first. */
  sandboxPathCandidates: string[]
}

/** The file that a link of a model leads to; nothing for an address of the web. */
export function parseSandboxLinkHref(href = ''): SandboxLinkTarget | undefined {
  const written = href.trim()
  const isSandboxAddress = /^sandbox:/i.test(written)
  if (!isSandboxAddress && !PHANTOM_SANDBOX_PATH_PREFIXES.some(prefix => written.startsWith(prefix))) return undefined
  const [rawPath = ''] = written.replace(/^sandbox:(\/(?=\/))*/i, '').split(/[?#]/)
  const path = rawPath.split('/').map(decodeSegment).join('/')
  const fileName = path.split('/').findLast(Boolean)
  if (!fileName) return undefined
  const prefix = PHANTOM_SANDBOX_PATH_PREFIXES.find(known => path.startsWith(known)) ?? ''
  return { rawPath, fileName, sandboxPathCandidates: [...new Set([path.slice(prefix.length), fileName])] }
}

function decodeSegment(segment: string): string {
  try {
    return decodeURIComponent(segment)
  } catch {
    return segment
  }
}
