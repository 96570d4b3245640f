import type { Message } from '../../../shared/session/message'
import type { SessionSettings } from '../../../shared/settings/session-settings'
import type { Settings } from '../../../shared/settings/settings'
import { chooseToolCleanup } from '../../engine/context/context-pressure'
import { buildContext } from '../context/build-context'

type ContextOptions = Pick<
  NonNullable<Parameters<typeof buildContext>[1]>,
  | 'attachmentResolver'
  | 'modelSupportToolUseForFile'
  | 'sandboxMode'
  | 'compactionPoints'
  | 'preserveToolCallMessageIds'
>

/** What a model is given of a conversation; old tool results are left out when it nears the end of the model's window. */
export function genMessageContext(
  settings: SessionSettings,
  messages: readonly Message[],
  { globalSettings, ...options }: ContextOptions & { globalSettings: Settings },
): Promise<Message[]> {
  return buildContext(messages, {
    ...options,
    maxContextMessageCount: settings.maxContextMessageCount,
    toolCleanupMode: chooseToolCleanup(settings, globalSettings, options),
  })
}
