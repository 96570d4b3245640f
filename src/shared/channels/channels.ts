// The contract between the page and the main process: every channel and every event, with its types.
// A new family gets a file beside this one and a line in each of the two lists.

import { type ApplicationEvents, applicationChannels } from './application-channels'
import { backupExportChannels } from './backup-export-channels'
import type { Channel } from './channel'
import { type FrameEvents, frameChannels } from './frame-channels'
import { fsChannels } from './fs-channels'
import { knowledgeBaseChannels } from './knowledge-base-channels'
import { longFileChannels } from './long-file-channels'
import { type McpEvents, mcpChannels } from './mcp-channels'
import { memoryImportChannels } from './memory-import-channels'
import { oauthChannels } from './oauth-channels'
import { parsingChannels } from './parsing-channels'
import { requestChannels } from './request-channels'
import { restoreChannels } from './restore-channels'
import { sandboxChannels } from './sandbox-channels'
import { skillsChannels } from './skills-channels'
import { storeChannels } from './store-channels'
import { type WindowEvents, windowChannels } from './window-channels'

export const channels = {
  ...memoryImportChannels,
  ...applicationChannels,
  ...backupExportChannels,
  ...frameChannels,
  ...parsingChannels,
  ...mcpChannels,
  ...oauthChannels,
  ...fsChannels,
  ...knowledgeBaseChannels,
  ...requestChannels,
  ...restoreChannels,
  ...sandboxChannels,
  ...longFileChannels,
  ...skillsChannels,
  ...storeChannels,
  ...windowChannels,
}

/** What the main process sends to the page on its own: event name → payload. */
export interface Events extends ApplicationEvents, FrameEvents, McpEvents, WindowEvents {}
export type EventName = keyof Events

/** What the page can ask of the main process: channel name → function. */
export type Channels = { [Name in ChannelName]: (typeof channels)[Name] extends Channel<infer Call> ? Call : never }
export type ChannelName = keyof typeof channels
/** What these are told can harm nothing, so nobody checks it. */
export type HarmlessChannel = keyof typeof frameChannels | keyof typeof windowChannels

/** The main process answers these channels and no other. */
export function isChannelName(name: unknown): name is ChannelName {
  return typeof name === 'string' && Object.hasOwn(channels, name)
}

/** The page's way to ask. */
export type Invoke = <Name extends ChannelName>(
  name: Name,
  ...args: Parameters<Channels[Name]>
) => Promise<Awaited<ReturnType<Channels[Name]>>>

/** The functions that answer in the main process; the window of the page that asks comes first. */
export type Handlers<Window> = {
  [Name in ChannelName]: (
    window: Window,
    ...args: Parameters<Channels[Name]>
  ) => ReturnType<Channels[Name]> | Promise<ReturnType<Channels[Name]>>
}
