/*
 * Picks the view that shows a call in full, by its state first and then by its tool. What has no
 * view of its own gets the general one.
 */
import type { MessageToolCallPart } from '../../../../../shared/session/message'
import { getToolResultImageReference } from '../../../../../shared/session/tool-result-image'
import { CommandExecutionDetails } from '../tool-calls/command-details'
import { isCommandExecutionPart } from '../tool-calls/command-result'
import { PausedToolCallDetails } from '../tool-calls/describe-pause'
import { GeneralToolCallDetails } from '../tool-calls/general-details'
import { ViewImageDetails } from '../tool-calls/image-details'
import { ParseLinkDetails, WebSearchDetails } from '../tool-calls/web-details'

/** All of a call, in the form that suits its tool. */
export function TimelineToolCallDetail({ part }: { part: MessageToolCallPart }) {
  // This comes before the tools, so a paused command shows what it waits for and not a result.
  if (part.state === 'paused') return <PausedToolCallDetails part={part} />
  if (part.toolName === 'web_search') return <WebSearchDetails part={part} />
  if (part.toolName === 'parse_link') return <ParseLinkDetails part={part} />
  if (isCommandExecutionPart(part)) return <CommandExecutionDetails part={part} />
  // Only a finished call is asked for an image; a failed one goes on to the general view.
  const image = part.state === 'result' ? getToolResultImageReference(part) : null
  return image ? <ViewImageDetails part={part} image={image} /> : <GeneralToolCallDetails part={part} />
}
