/** Most file systems take no longer names. */
const LONGEST_NAME_BYTES = 200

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
