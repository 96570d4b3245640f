// The questions before something that makes the next reply of a long work chat slower and dearer. They are about the
// chat on screen, so nothing has to be read for them.
import type { Session } from '../../../../../shared/session/session'
import { resolveSessionMode } from '../../../../engine/actions/session-mode'
import { getSessionAgentModeEntry } from '../../../../engine/actions/work-mode-entry'
import {
  shouldConfirmPromptCacheBreak,
  shouldConfirmPromptCacheBreakForDelete,
} from '../../../../engine/conversation/prompt-cache'
import { mergeDefaultSessionSettings } from '../../../../engine/sessions/session-settings'
import type { PlainTextKey } from '../../../../locales/text-keys'
import { translate } from '../../../../locales/translate'
import { rendererApplication } from '../../../../platform/application'
import { uiStore } from '../../../../platform/ui-state/ui-store'
import { openDialog } from '../../../render/components/dialogs/dialogs'

interface Question {
  title: PlainTextKey
  message: PlainTextKey
  confirmText: PlainTextKey
  danger?: boolean
}

/**
 * The keys double as the names under which dismissals are stored. satisfies checks each entry yet
 * keeps the exact keys, on which the type of kind relies.
 */
const questions = {
  'switch-model': {
    title: 'Switch models?',
    message:
      'This conversation already has cached context. Switching models will invalidate that cache, so the next reply may cost more and take longer.',
    confirmText: 'Switch',
  },
  'delete-historical-message': {
    title: 'Delete this message?',
    message:
      'This conversation already has cached context. Deleting an earlier message will invalidate that cache, so the next reply may cost more and take longer.',
    confirmText: 'Delete',
    danger: true,
  },
  'delete-summary': {
    title: 'Delete Summary',
    message: 'Deleting this summary will restore original messages to context calculation.',
    confirmText: 'Delete',
    danger: true,
  },
} satisfies Record<string, Question>

/** True when the model may be changed. */
export async function confirmModelSwitchIfNeeded(sessionId: string): Promise<boolean> {
  // A session that is not in the cache gives undefined, so nothing is asked and the result is
  // true.
  const session = rendererApplication.sessionQueryBridge.getCachedSession(sessionId)
  const isAsked = session && shouldConfirmPromptCacheBreak(getMode(session), session.messages, getSelection(session))
  // The dismissal is looked up inside the call, after the check of the session.
  return !isAsked || confirmPromptCacheBreakingAction('switch-model')
}

/** True when the message may be deleted. */
export async function confirmDeletionIfNeeded(sessionId: string, messageId: string): Promise<boolean> {
  // The dialog opens just when isDeletionQuestioned says so; the menu can thus use the same
  // function to foresee it.
  return !isDeletionQuestioned(sessionId, messageId) || confirmPromptCacheBreakingAction('delete-historical-message')
}

/** Whether people will be asked once they delete the message. */
export function isDeletionQuestioned(sessionId: string, messageId: string): boolean {
  // Has to be part of this answer: once people have dismissed the dialog, true would promise a
  // question that never comes.
  if (isDismissed('delete-historical-message')) return false
  const session = rendererApplication.sessionQueryBridge.getCachedSession(sessionId)
  if (!session) return false
  return shouldConfirmPromptCacheBreakForDelete(getMode(session), session.messages, messageId, getSelection(session))
}

/** Asks, unless people have said that they want to see this question no more. True when they go ahead. */
export async function confirmPromptCacheBreakingAction(kind: keyof typeof questions): Promise<boolean> {
  // Counts as consent, so a caller can't tell a dismissed question from a confirmed one.
  if (isDismissed(kind)) return true
  // The annotation is what lets danger be read from every entry, as 'switch-model' has none; there
  // it is undefined.
  const { title, message, confirmText, danger }: Question = questions[kind]
  const answer = await openDialog('confirm', {
    title: translate(title),
    message: translate(message),
    confirmText: translate(confirmText),
    dontShowAgainText: translate("Don't show again"),
    danger,
  })
  // The answer may be a plain value or an object that carries the state of the checkbox. With {
  // dontShowAgain: true } the kind is stored and the function returns true.
  if (typeof answer === 'object' && answer.dontShowAgain) {
    // Spreading the old record keeps the dismissals of the other kinds.
    uiStore.setState(({ promptCacheBreakConfirmDismissed: dismissed }) => ({
      promptCacheBreakConfirmDismissed: { ...dismissed, [kind]: true },
    }))
  }
  // Just false stops the action; an object passes, whatever its checkbox says.
  return answer !== false
}

/**
 * Comparing with true turns a kind without an entry into false, so it is still asked about.
 */
const isDismissed = (kind: keyof typeof questions) => uiStore.getState().promptCacheBreakConfirmDismissed[kind] === true

/**
 * The mode is resolved from the session's agent mode entry, not read from the session directly.
 */
const getMode = (session: Session) => resolveSessionMode(getSessionAgentModeEntry(session.id, session).value)

function getSelection(session: Session) {
  // Taken from the settings after the defaults are merged in, since a session need not set the
  // limit itself. Both questions use this same selection, so they judge the same part of the
  // conversation.
  const { maxContextMessageCount } = mergeDefaultSessionSettings(session)
  return { compactionPoints: session.compactionPoints, maxContextMessageCount }
}
