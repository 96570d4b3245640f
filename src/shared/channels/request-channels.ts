import type { DirectRequest, DirectRequestChunk, DirectResponse } from '../requests/direct-request'
import { channel } from './channel'

/** Web requests that the main process makes for the page. */
export const requestChannels = {
  'desktop-direct-request:start': channel<(request: DirectRequest) => DirectResponse>(),
  /** The next piece of the answer's body. */
  'desktop-direct-request:read': channel<(requestId: string) => DirectRequestChunk>(),
  'desktop-direct-request:cancel': channel<(requestId: string) => void>(),
}
