/*
 * Draws the controls below a message that has several follow-up branches, with read-only previews
 * of the branches not chosen. The fork data comes from the session, while this component remembers
 * which previews are open and adjusts that whenever the forks change. Session locks are turned
 * into one notice that both the arrows and the previews use to explain why switching has to wait.
 * The switching and deleting itself is left to the engine.
 */
import {
  IconArrowsMaximize,
  IconArrowsMinimize,
  IconChevronLeft,
  IconChevronRight,
  IconTrash,
} from '@tabler/icons-react'
import { memo, useEffect, useRef, useState } from 'react'
import type { MessageFork, SessionType } from '../../../../../shared/session/session'
import { supportsSessionGeneration } from '../../../../../shared/session/supports-generation'
import type { SessionLockState } from '../../../../core/session/lock-state'
import { isActionAvailableInMode, type SessionMode } from '../../../../engine/actions/session-mode'
import { getSessionActionGate, getSessionLockNotice } from '../../../../engine/conversation/action-gate'
import { deleteFork, switchFork, switchForkTo } from '../../../../engine/conversation/branches'
import { useTranslate } from '../../../../locales/translate'
import { ActionMenu } from '../../../render/components/action-menu/action-menu'
import type { ActionMenuItem } from '../../../render/components/action-menu/action-menu-items'
import { AppTooltip } from '../../../render/components/app-tooltip'
import { useIsSmallScreen } from '../../../render/theme/screen-size'
import { TestId } from '../../../test-ids'
import { Message } from '../../message/message'
import { runAction } from '../../message/message-actions/run-action'
import './forks.css'
import {
  getOtherBranches,
  hideAll,
  keepShowing,
  type OtherBranch,
  type ShownBranches,
  startShowing,
} from './other-branches'

interface ForkGroupProps {
  sessionId: string
  sessionType: SessionType
  /** The message that the branches follow. */
  msgId: string
  forks: MessageFork
  sessionLocks: SessionLockState
  sessionMode?: SessionMode
}

/** Below a message that is followed by several branches: chooses one, and shows what happens in the others. */
export const ForkGroup = memo((props: ForkGroupProps) => {
  const t = useTranslate()
  const { sessionId, sessionType, msgId, forks, sessionLocks, sessionMode = 'chat' } = props
  // The initializer function runs on the first render only; later forks come in through
  // keepShowing.
  const [remembered, setShown] = useState(() => startShowing(forks))
  const shown = keepShowing(remembered, forks)
  // Setting state during rendering makes React start over with the new value before it renders the
  // children, so no outdated previews flash up. The comparison is by identity: keepShowing has to
  // return the same object when nothing changes, or this would loop.
  if (shown !== remembered) setShown(shown)

  const branches = getOtherBranches(forks, shown.followUpIds)
  // Expanded means every other branch; otherwise just those whose list is remembered. With 3 other
  // branches and 1 remembered, one preview appears together with the line "Showing 1 of 3". That
  // line is left out when none or all are open. The previews are drawn in reverse order.
  const open = shown.isExpanded ? branches : branches.filter(({ listId }) => shown.listIds.has(listId))
  const gate = getSessionActionGate('switch-fork', sessionLocks, { sessionMode })
  // Undefined as long as switching is allowed, so the children use the notice both as the
  // explanation and as the sign that switching is blocked.
  const notice = gate.allowed ? undefined : getSessionLockNotice(gate.reason, t)
  return (
    <section data-testid={TestId.message.forkGroup} data-message-id={msgId} className="fork-group">
      <ForkControls {...props} sessionMode={sessionMode} notice={notice} shown={shown} onShow={setShown} />
      {open.toReversed().map(branch => (
        <BranchPreview
          key={branch.listId}
          branch={branch}
          notice={notice}
          onSwitch={runAction(() => switchForkTo(sessionId, msgId, branch.index))}
        >
          {[branch.head, branch.reply, ...branch.followUps].map(
            message =>
              message && (
                <Message
                  key={message.id}
                  id={message.id}
                  msg={message}
                  sessionId={sessionId}
                  sessionType={sessionType}
                  sessionLocks={sessionLocks}
                  sessionMode={sessionMode}
                  buttonGroup="none"
                  readOnly
                  allowGeneratingStop
                />
              ),
          )}
        </BranchPreview>
      ))}
      {open.length > 0 && open.length < branches.length && (
        <p className="text-end text-xs text-tint-tertiary">
          {t('Showing {{shown}} of {{total}} other replies', { shown: open.length, total: branches.length })}
        </p>
      )}
    </section>
  )
})
// The arrow function inside memo has no name of its own, so developer tools would show it without
// one.
ForkGroup.displayName = 'ForkGroup'

/**
 * Narrows the mode to a required value: the group fills in 'chat' and passes it after the spread
 * properties, so that it wins over an undefined one.
 */
interface ForkControlsProps extends ForkGroupProps {
  sessionMode: SessionMode
  /** Why the branch can't be changed now. */
  notice?: string
  shown: ShownBranches
  onShow(shown: ShownBranches): void
}

function ForkControls({
  sessionId,
  sessionType,
  msgId,
  forks,
  sessionLocks,
  sessionMode,
  notice,
  shown,
  onShow,
}: ForkControlsProps) {
  const t = useTranslate()
  const isSmall = useIsSmallScreen()
  const isNew = useHasGrown(forks.lists.length)
  // Asked separately from the notice, which is about switching: one of the two may be allowed
  // while the other is not.
  const canDelete = getSessionActionGate('delete-fork', sessionLocks, { sessionMode }).allowed

  const menu: ActionMenuItem[] = []
  // The two entries can appear together: with one preview open but the view not expanded, people
  // can either open the rest or close that one. When expanded, just the second is offered.
  if (!shown.isExpanded) {
    menu.push({
      text: t('Expand view'),
      icon: IconArrowsMaximize,
      onClick: () => onShow({ ...shown, isExpanded: true }),
    })
  }
  if (shown.isExpanded || shown.listIds.size > 0) {
    menu.push({ text: t('Collapse other branches'), icon: IconArrowsMinimize, onClick: () => onShow(hideAll(shown)) })
  }
  // Deletion is left out altogether where the session type or mode doesn't support it. A lock is
  // different: the entry remains and is merely disabled, except on small screens. Confirmation is
  // asked for only when deletion is allowed.
  if (supportsSessionGeneration(sessionType) && isActionAvailableInMode('delete-fork', sessionMode)) {
    menu.push(
      { divider: true },
      {
        text: t('delete'),
        icon: IconTrash,
        color: 'parlane-error',
        // On a small screen a press says what it has to wait for.
        disabled: !canDelete && !isSmall,
        doubleCheck: canDelete,
        onClick: () => deleteFork(sessionId, msgId),
        testId: TestId.message.forkDelete,
        confirmTestId: TestId.message.forkDeleteConfirm,
      },
    )
  }

  // Uses aria-disabled instead of disabled, so that a blocked arrow can still be focused, hovered
  // for its tooltip and pressed. Its label then gives the reason in place of the direction.
  const arrow = (direction: 'prev' | 'next') => ({
    type: 'button' as const,
    'aria-disabled': Boolean(notice),
    'aria-label': notice ?? t(direction === 'prev' ? 'Previous reply' : 'Next reply'),
    onClick: runAction(() => switchFork(sessionId, msgId, direction)),
  })
  // The position counts from 0, so position 1 of 3 lists reads "2 / 3". The counter is kept left
  // to right in every language, while the arrow icons turn round. data-new becomes undefined
  // rather than false, because React would write "false" into the attribute, and a selector for
  // its mere presence would still match.
  return (
    <AppTooltip label={notice} disabled={!notice || isSmall}>
      <div className="fork-controls" data-new={isNew || undefined}>
        <button {...arrow('prev')} data-testid={TestId.message.forkPrevious}>
          <IconChevronLeft size={16} className="rtl:rotate-180" />
        </button>
        <ActionMenu items={menu}>
          <button type="button" data-testid={TestId.message.forkCounter} dir="ltr" className="tabular-nums">
            {forks.position + 1} / {forks.lists.length}
          </button>
        </ActionMenu>
        <button {...arrow('next')} data-testid={TestId.message.forkNext}>
          <IconChevronRight size={16} className="rtl:rotate-180" />
        </button>
      </div>
    </AppTooltip>
  )
}

interface BranchPreviewProps {
  branch: OtherBranch
  notice?: string
  onSwitch(): void
  children: React.ReactNode
}

/**
 * The heading depends on who wrote the first message: "Branch 2" for a user's message at index 1,
 * "Reply 2" for any other role. A notice disables the switch button on larger screens; on small
 * ones it can still be pressed.
 */
function BranchPreview({ branch: { head, index, hiddenCount }, notice, onSwitch, children }: BranchPreviewProps) {
  const t = useTranslate()
  const isSmall = useIsSmallScreen()
  return (
    <section className="fork-preview">
      <header>
        <strong>{t(head.role === 'user' ? 'Branch {{index}}' : 'Reply {{index}}', { index: index + 1 })}</strong>
        {hiddenCount > 0 && (
          <span>
            {hiddenCount === 1 ? t('1 follow-up message') : t('{{count}} follow-up messages', { count: hiddenCount })}
          </span>
        )}
        <AppTooltip label={notice} disabled={!notice}>
          <button type="button" className="fork-switch" disabled={Boolean(notice) && !isSmall} onClick={onSwitch}>
            {t('Switch to this branch')}
          </button>
        </AppTooltip>
      </header>
      {children}
    </section>
  )
}

const SHOWN_AS_NEW_MILLISECONDS = 2000

/** True for a moment after the count has become larger. */
function useHasGrown(count: number): boolean {
  // Starts with the current count, so a group that appears with 3 branches is not marked as new.
  const last = useRef(count)
  const [hasGrown, setGrown] = useState(false)
  useEffect(() => {
    const isMore = count > last.current
    // Updated before the early return, so that shrinking counts as well: from 3 to 2 nothing is
    // marked, but from 2 back to 3 is growth again.
    last.current = count
    if (!isMore) return undefined
    setGrown(true)
    const timer = setTimeout(() => setGrown(false), SHOWN_AS_NEW_MILLISECONDS)
    return () => clearTimeout(timer)
  }, [count])
  return hasGrown
}
