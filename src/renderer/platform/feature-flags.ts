import { platform } from './desktop/platform'

/** What needs services of the main process; fixed for as long as the program runs. */
export const featureFlags = {
  mcp: platform.isDesktopLike,
  knowledgeBase: platform.isDesktopLike,
  skills: platform.isDesktopLike,
  agentMode: platform.isDesktopLike,
}
