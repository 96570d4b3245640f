/** Most file systems take no longer names. */
const LONGEST_NAME_BYTES = 200

export interface StreamedFile {
  /** It went to its place as it was made, and was never held in memory as a whole. */
  boundedMemory: boolean
  /** For people to save: this browser lets no page write a file. */
  pendingDownload?: { filename: string; blob: Blob }
}

/** Hands files to the browser, which saves them where people keep their downloads. What became of them comes as an event. */
export class WebExporter {
  exportBlob(name: string, blob: Blob): void {
    const address = URL.createObjectURL(blob)
    download(name, address)
    setTimeout(() => URL.revokeObjectURL(address), 1000)
  }

  exportTextFile(name: string, text: string): void {
    this.exportBlob(name, new Blob([text], { type: 'text/plain' }))
  }

  /** A picture of a data URL, or of bare base64, which stands for a PNG. */
  async exportImageFile(baseName: string, data: string): Promise<void> {
    const address = data.startsWith('data:') ? data : `data:image/png;base64,${data}`
    const extension = /^data:image\/([a-z\d.-]+)/i.exec(address)?.[1] ?? 'png'
    await this.exportByUrl(`${baseName}.${extension}`, address)
  }

  /** The browser would open an address of the web instead of saving what is there. */
  async exportByUrl(name: string, url: string): Promise<void> {
    const response = await fetch(url)
    if (!response.ok) throw new Error(`The file could not be loaded: ${response.status}`)
    this.exportBlob(name, await response.blob())
  }

  /** Lets people choose the place first, where the browser can ask for it. Fails with an `AbortError` when they don't. */
  async exportStreamingFile(
    name: string,
    bytes: ReadableStream<Uint8Array<ArrayBuffer>>,
    mediaType: string,
    signal: AbortSignal,
  ): Promise<StreamedFile> {
    const file = await chooseFile(name, mediaType)
    signal.throwIfAborted()
    if (file) {
      // A failure, or the signal, leaves what was there before.
      await bytes.pipeTo(await file.createWritable(), { signal })
      return { boundedMemory: true }
    }
    const blob = await new Response(bytes, { headers: { 'Content-Type': mediaType } }).blob()
    signal.throwIfAborted()
    return { boundedMemory: false, pendingDownload: { filename: name, blob } }
  }
}

type SavePicker = (options: {
  suggestedName: string
  types: { description: string; accept: Record<string, string[]> }[]
}) => Promise<FileSystemFileHandle>

/** Null where a page can't ask. */
async function chooseFile(name: string, mediaType: string): Promise<FileSystemFileHandle | null> {
  const { showSaveFilePicker } = globalThis as { showSaveFilePicker?: SavePicker }
  if (!showSaveFilePicker || /Android|iPhone|iPad|Mobile/.test(navigator.userAgent)) return null
  const extension = /\.\w+$/.exec(name)?.[0]
  const accept = { [mediaType]: extension ? [extension] : [] }
  try {
    return await showSaveFilePicker({ suggestedName: name, types: [{ description: 'Parlane backup', accept }] })
  } catch (error) {
    if (error instanceof Error && error.name === 'AbortError') throw error
    return null
  }
}

function download(name: string, address: string): void {
  const link = Object.assign(document.createElement('a'), { href: address, download: shortenName(name), hidden: true })
  document.body.append(link)
  link.click()
  link.remove()
}

/** Keeps the ending, by which the system knows how to open it. */
function shortenName(name: string): string {
  const ending = /\.\w{1,8}$/.exec(name)?.[0] ?? ''
  const base = new TextEncoder().encode(name.slice(0, name.length - ending.length))
  // A character that is cut in two comes out as one that stands for none.
  const kept = new TextDecoder().decode(base.subarray(0, LONGEST_NAME_BYTES - ending.length))
  return (base.length > LONGEST_NAME_BYTES - ending.length ? kept.replace(/\uFFFD$/, '') : kept) + ending
}
