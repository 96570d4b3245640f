import { ActionIcon } from '@mantine/core'
import { IconSettings } from '@tabler/icons-react'
import { useTranslate } from '../../../locales/translate'
import { AppTooltip } from '../../render/components/app-tooltip'
import { openChatSettings } from '../message/message-actions/open-chat-settings'
import { runAction } from '../message/message-actions/run-action'

/** The chat's name, and the way to its settings. */
export function ChatTitle({ sessionId, name }: { sessionId: string; name: string }) {
  const t = useTranslate()
  const label = t('Customize settings for the current conversation')
  return (
    <div className="flex items-center gap-1 max-sm:justify-center">
      {/* A name in another script is cut off at its own end. */}
      <h1 dir="auto" className="truncate font-semibold">
        {name}
      </h1>
      <AppTooltip label={label} position="bottom">
        <ActionIcon data-controls size="sm" aria-label={label} onClick={runAction(() => openChatSettings(sessionId))}>
          <IconSettings size={16} />
        </ActionIcon>
      </AppTooltip>
    </div>
  )
}
