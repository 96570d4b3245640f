import type { ComponentProps } from 'react'
import { readAsDataUrl } from '../../../agent/image/resize-image'
import { keepResults } from './keep-results'
import { useMade } from './use-made'

/** A picture of the web as a part of the text, which then asks nobody for it. One that can't be had leaves its description. */
export function EmbeddedPicture({ src = '', ...others }: ComponentProps<'img'>) {
  return <img alt="" {...others} src={useMade(webPictures, src)} />
}

const webPictures = keepResults<string, string>(
  address => address,
  async address => {
    const response = await fetch(address, { referrerPolicy: 'no-referrer', signal: AbortSignal.timeout(10_000) }).catch(
      () => null,
    )
    const blob = response?.ok ? await response.blob() : undefined
    return blob?.type.startsWith('image/') ? readAsDataUrl(blob) : undefined
  },
)
