import { createBridge } from '../../../bridge/bridge'
import { setLogSink } from '../logging/logger'
import { createPlatform } from './create-platform'

const bridge = globalThis.parlaneBridge

/** The page's one platform. In a test of a part of the page, whatever asks the main process fails. */
export const platform = createPlatform(
  bridge ??
    createBridge({
      invoke: () => Promise.reject(new Error('There is no main process')),
      on: () => () => {},
    }),
)

if (bridge) setLogSink((level, message) => platform.appLog(level, message))
