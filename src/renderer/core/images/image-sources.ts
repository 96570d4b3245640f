// A picture is named by an address that the browser can load, or by the key of a blob, whose text may be bare base64.

export const isHttpImageSource = (source: string) => /^https?:\/\//.test(source)

/** The browser loads it as it is; anything else is the key of a blob. */
export const isDirectImageSource = (source: string) =>
  isHttpImageSource(source) || /^(?:data:image\/|blob:)/.test(source)

/** Old blobs don't say what they are. */
export function blobToDataUrl(text: string): string {
  if (text.startsWith('data:')) return text
  // How the first bytes of a JPEG look in base64.
  return `data:image/${text.startsWith('/9j/') ? 'jpeg' : 'png'};base64,${text}`
}
