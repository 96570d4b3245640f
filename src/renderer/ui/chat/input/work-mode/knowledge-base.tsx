/*
 * Lets a chat pick the one knowledge base it searches, and shows that base's name in the panel.
 * Both components get the choice from useSessionKnowledgeBase with the chat's session id, and the
 * page adds the list of bases from a query.
 */
import { Button, Loader } from '@mantine/core'
import { useTranslate } from '../../../../locales/translate'
import { trackEvent } from '../../../../platform/analytics/track-event'
import { useKnowledgeBases } from '../../../../platform/knowledge-base/knowledge-base-queries'
import { runAction } from '../../message/message-actions/run-action'
import { Choice } from './choice'
import { leaveForSettings, type PanelChat } from './panel-chat'
import { AddButton } from './panel-parts'
import { useSessionKnowledgeBase } from './session-knowledge-base'

export function KnowledgeBaseSummary({ chat }: { chat: PanelChat }) {
  const { knowledgeBase } = useSessionKnowledgeBase(chat.sessionId)
  return (
    <bdi className="truncate text-xs text-tint-tertiary" title={knowledgeBase?.name}>
      {knowledgeBase?.name}
    </bdi>
  )
}

/** Chooses what the chat can search. The chosen one is let go the same way. */
export function KnowledgeBasePage({ chat }: { chat: PanelChat }) {
  const t = useTranslate()
  const { knowledgeBase, setKnowledgeBase } = useSessionKnowledgeBase(chat.sessionId)
  const { data: bases, isError, refetch } = useKnowledgeBases()
  // An error counts only while there is no list. If a later fetch fails, the bases already loaded
  // stay on show.
  if (isError && !bases) {
    return (
      <Button fullWidth size="compact-sm" variant="light" onClick={() => refetch()}>
        {t('Failed to load')}. {t('Retry')}
      </Button>
    )
  }
  if (!bases) return <Loader size={16} className="mx-auto my-4" />
  if (bases.length === 0) {
    return <AddButton onClick={() => leaveForSettings(chat, '/knowledge-base')}>{t('Create')}</AddButton>
  }
  return bases.map(({ id, name }) => {
    // Compared by id, so a renamed base is still recognised.
    const isChosen = id === knowledgeBase?.id
    return (
      <Choice
        key={id}
        title={<bdi>{name}</bdi>}
        isChosen={isChosen}
        onClick={() => {
          // A click on the chosen base stores undefined and so clears it, while a click on another
          // replaces it. The event and the closing follow at once, without waiting for the result.
          runAction(() => setKnowledgeBase(isChosen ? undefined : { id, name }))()
          trackEvent(isChosen ? 'knowledge_base_disabled' : 'knowledge_base_enabled')
          chat.close()
        }}
      />
    )
  })
}
