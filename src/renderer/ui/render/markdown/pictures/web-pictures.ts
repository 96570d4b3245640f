// Whoever shows a picture of the web asks for it at its address, and an outside text can have talked the model into
// putting there what it knows. Such a picture waits until people want it.
import { readAsDataUrl } from '../../../../agent/image/resize-image'
import { mayShowPicture } from '../../../../agent/tools/approval/given-addresses'
import { keepResults } from '../keep-results'

export interface WebPicture {
  address: string
  /** The chat that shows it; without one nobody can have asked for anything. */
  sessionId?: string
}

const nameOf = ({ address, sessionId = '' }: WebPicture) => `${sessionId} ${address}`

/** Also for an address without a scheme, which the browser completes. */
export function isOfWeb(address: string): boolean {
  const url = URL.parse(address, location.href)
  return url !== null && /^https?:$/.test(url.protocol) && url.origin !== location.origin
}

const wanted = new Set<string>()

/** People have clicked: it stays in sight until the program ends. */
export const want = (address: string) => void wanted.add(address)
export const isWanted = (address: string) => wanted.has(address)

export const pictureVerdicts = keepResults<WebPicture, 'shown' | 'waiting'>(nameOf, async picture =>
  (await mayLoadUnasked(picture)) ? 'shown' : 'waiting',
)

const mayLoadUnasked = async ({ address, sessionId }: WebPicture) => !sessionId || mayShowPicture(sessionId, address)

/** As parts of a text that is written to a file, which then asks nobody for them. */
export const embeddedPictures = keepResults<WebPicture, string>(nameOf, async picture => {
  const { address } = picture
  if (!isWanted(address) && !(await mayLoadUnasked(picture))) return undefined
  const response = await fetch(address, { referrerPolicy: 'no-referrer', signal: AbortSignal.timeout(10_000) }).catch(
    () => null,
  )
  const blob = response?.ok ? await response.blob() : undefined
  return blob?.type.startsWith('image/') ? readAsDataUrl(blob) : undefined
})
