// Where people decide on what a model wants to do. It stands in place of the message box for as long as one waits.
import './pending-action-bar.css'
import { IconAlertTriangle, IconCheck, IconChevronRight, IconPhoto, IconPlayerPause, IconX } from '@tabler/icons-react'
import { useQuery } from '@tanstack/react-query'
import { isEqual } from 'es-toolkit'
import { type MouseEvent, type ReactNode, useCallback, useId, useLayoutEffect, useRef, useState } from 'react'
import type { Session } from '../../../../../shared/session/session'
import {
  getPauseReason,
  listPendingPauseInteractions,
  type PendingPauseInteraction,
} from '../../../../core/pauses/pending-interactions'
import { useTranslate } from '../../../../locales/translate'
import { useProviderName } from '../../../../models/settings/provider-name'
import { rendererApplication } from '../../../../platform/application'
import { messageInputID } from '../../../../platform/ui-state/message-input'
import { ExactText } from '../../../render/components/exact-text'
import { TestId } from '../../../test-ids'
import { DecisionText } from '../tool-calls/decision-text'
import { describePause, getImageGenerationApproval, PauseInteractionBody } from '../tool-calls/describe-pause'
import { pulsePendingActionBar, revealPausedStep, usePendingActionBarPulseToken } from '../tool-calls/paused-step'
import { DecisionButtons } from './decision-buttons'
import {
  advanceWave,
  getConversationKey,
  getPauseInteractionKey,
  getPauseInteractionWorkdir,
  isPositivePauseAction,
  NO_WAVE,
} from './pause-interactions'
import { usePauseDecision } from './use-pause-decision'

interface PendingActionBarProps {
  sessionId: string
  /** Ends what runs beside the request, such as a command that was allowed before. */
  stopControl: ReactNode
}

/** Nothing while no decision waits. */
export function PendingActionBar({ sessionId, stopControl }: PendingActionBarProps) {
  // Until the session's data has come this is an empty list, and nothing is drawn.
  const { conversation, interactions } = usePendingInteractions(sessionId)
  // Only the first request is shown. When it has been settled and leaves the list, the next one
  // moves up and takes its place in the same bar.
  const [head] = interactions
  if (!head) return null
  // The key builds a new Bar for another conversation, so its count of steps, its last decision
  // and its first pulse start afresh there instead of carrying over.
  return (
    <Bar key={conversation} sessionId={sessionId} head={head} interactions={interactions} stopControl={stopControl} />
  )
}

interface BarProps extends PendingActionBarProps {
  /**
   * Has to be the first of the interactions: the bar draws this one, while usePauseDecision acts
   * on the first of the list it is given.
   */
  head: PendingPauseInteraction
  interactions: readonly PendingPauseInteraction[]
}

function Bar({ sessionId, head, interactions, stopControl }: BarProps) {
  const t = useTranslate()
  const titleId = useId()
  // Goes on the section below, which takes the focus itself and therefore needs its tabIndex of
  // -1.
  const bar = useFocusOfHiddenCard()
  const decision = usePauseDecision(sessionId, interactions)
  // Needs the decision from the line above: when a request leaves the list, the last action taken
  // tells whether the flash shows a check or a cross.
  const { wave, wasPositive } = useWave(interactions, isPositivePauseAction(decision.last))
  const pulse = usePendingActionBarPulseToken()
  // The token as it was when the bar came up, kept for as long as the bar is mounted. Pulses from
  // before do not count: with 3 at first nothing is marked, 4 then gives "even" and 5 gives "odd".
  // The attribute thus changes with each further pulse, so that a style can tell a new one from
  // the last.
  const [firstPulse] = useState(pulse)
  const workdir = getPauseInteractionWorkdir(head)

  // Clicks on a control do their own work and must not pulse. The same goes for the click that
  // ends a text selection, as somebody who marks a command to copy it is not looking for the
  // buttons.
  const handleClick = ({ target }: MouseEvent) => {
    const isControl = (target as Element).closest('button, a, [role=menuitem]')
    if (!isControl && getSelection()?.isCollapsed) pulsePendingActionBar()
  }
  // The handlers of the decision have to sit around all the buttons, since they note in the
  // capture phase when a press began, and a click is judged by that time. The flash has the number
  // of settled steps as its key, so each further one mounts it anew. The request's body is keyed
  // by its interaction for the same reason, inside a live region that stays mounted, so that
  // screen readers announce the change.
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: whoever clicks beside the buttons only sees where they are
    <section
      ref={bar}
      tabIndex={-1}
      aria-labelledby={titleId}
      data-testid={TestId.toolCall.actionBar}
      data-pulse={pulse > firstPulse ? (pulse % 2 ? 'odd' : 'even') : undefined}
      className="input-card pending-action-bar"
      onClick={handleClick}
      {...decision.handlers}
    >
      {wave.done > 0 && <ResolveFlash key={wave.done} isSuccess={wasPositive} />}
      <header className="flex flex-wrap items-center gap-x-2 gap-y-1">
        <PendingActionTitle id={titleId} head={head} />
        {wave.total > 1 && <WaveProgress done={wave.done} total={wave.total} />}
        <button
          type="button"
          data-testid={TestId.toolCall.actionBarView}
          className="flex items-center gap-0.5 rounded-sm text-sm text-tint-brand hover:underline"
          onClick={() => void revealPausedStep(sessionId, head.messageId, head.toolCallId)}
        >
          {t('View')}
          <IconChevronRight size={14} className="rtl:-scale-x-100" />
        </button>
        {stopControl}
      </header>
      <div aria-live="polite" className="pending-action-request">
        <div key={getPauseInteractionKey(head)} className="pending-action-body">
          <PauseInteractionBody interaction={head} />
        </div>
      </div>
      <footer className="flex flex-wrap items-end justify-end gap-2">
        {workdir && (
          <div className="min-w-0 flex-1 basis-52 self-center">
            <DecisionText
              text={workdir}
              label={t('Working Directory')}
              maxHeight="max-h-15"
              className="text-xs text-tint-tertiary rtl:text-right"
            />
          </div>
        )}
        <DecisionButtons interaction={head} decision={decision} />
      </footer>
    </section>
  )
}

/**
 * The id is what the section's aria-labelledby points to, so this text is also the name of the
 * whole bar.
 */
function PendingActionTitle({ id, head }: { id: string; head: PendingPauseInteraction }) {
  const t = useTranslate()
  const reason = getPauseReason(head)
  const isAtLimit = head.kind === 'tool_call_limit'
  // Empty for everything but a request to generate images, and so decides on both the icon and the
  // subtitle.
  const images = getImageGenerationApproval(reason)
  // Called without images too, because React needs the same hooks in the same order on each
  // render. The name is used only when there are images.
  const painter = useProviderName(images?.provider ?? '')
  // The step limit is asked for first, then images. Whatever is neither gets the warning sign.
  const [Icon, tint] = isAtLimit
    ? [IconPlayerPause, 'text-tint-tertiary']
    : images
      ? [IconPhoto, 'text-tint-brand']
      : [IconAlertTriangle, 'text-tint-warning']
  const subtitle = images ? `${t('Generate images')} · ${painter} / ${images.modelId}` : describePause(reason, t).title
  // A file has to be seen by its whole path, so its name is never cut.
  const isCut = reason.type !== 'file_mutation_approval'
  return (
    <div id={id} className="flex min-w-0 flex-1 basis-42 items-center gap-2">
      <Icon size={20} className={`shrink-0 ${tint}`} />
      <div className="min-w-0">
        <p className="font-semibold">{isAtLimit ? t('Paused') : t('Waiting for approval')}</p>
        <p
          title={isCut ? subtitle : undefined}
          className={`text-xs text-tint-secondary ${isCut ? 'truncate' : 'wrap-anywhere whitespace-pre-wrap'}`}
        >
          <bdi dir={isCut ? undefined : 'ltr'}>
            <ExactText text={subtitle} />
          </bdi>
        </p>
      </div>
    </div>
  )
}

/** More steps than this are only counted. */
const MOST_SEGMENTS = 6

/**
 * Shows the step that is being decided, not the number settled: with 1 of 3 done it reads 2 / 3
 * and fills two segments. Once all 3 are done the minimum keeps it at 3 / 3. The number has the
 * settled count as its key, so it is mounted anew with each step.
 */
function WaveProgress({ done, total }: { done: number; total: number }) {
  const current = Math.min(done + 1, total)
  return (
    <div
      dir="ltr"
      data-testid={TestId.toolCall.actionBarProgress}
      className="flex items-center gap-2 text-xs text-tint-secondary tabular-nums"
    >
      {total <= MOST_SEGMENTS && (
        <span className="flex gap-0.5" aria-hidden>
          {Array.from({ length: total }, (_, index) => (
            <span
              // biome-ignore lint/suspicious/noArrayIndexKey: a segment is known by its place
              key={index}
              className={`h-1 w-3 rounded-full ${index < current ? 'bg-fill-brand' : 'bg-background-tertiary'}`}
            />
          ))}
        </span>
      )}
      <span key={done} className={done > 0 ? 'pending-action-count' : undefined}>
        {current} / {total}
      </span>
    </div>
  )
}

/**
 * Hidden from screen readers, as it only repeats by colour and sign what was just decided.
 */
function ResolveFlash({ isSuccess }: { isSuccess: boolean }) {
  const Icon = isSuccess ? IconCheck : IconX
  return (
    <span
      aria-hidden
      className={`pending-action-flash ${isSuccess ? 'bg-fill-success text-on-success' : 'bg-fill-error text-on-error'}`}
    >
      <Icon size={14} stroke={3} />
    </span>
  )
}

/** Pieces of a reply that goes on beside the requests change nothing here, and redraw nothing. */
function usePendingInteractions(sessionId: string) {
  // Holds the last result, so that an equal one can be handed out again as the very same object.
  const last = useRef({ conversation: '', interactions: [] as readonly PendingPauseInteraction[] })
  // Keeps its identity between renders, so the query has no new selector to run each time the bar
  // is drawn.
  const select = useCallback((session: Session | null) => {
    const conversation = session ? getConversationKey(session) : ''
    const interactions = session ? listPendingPauseInteractions(session.messages) : []
    // Compares by content. A streaming reply changes the session many times a second, yet the list
    // built from it is mostly equal to the last. Returning the old object then leaves the query's
    // data unchanged, and the component is not rendered again.
    if (!isEqual({ conversation, interactions }, last.current)) last.current = { conversation, interactions }
    return last.current
  }, [])
  const { data } = useQuery({ ...rendererApplication.sessionQueryBridge.queries.session(sessionId), select })
  return data ?? last.current
}

/**
 * Follows a run of requests through the changes of their list. The state is derived while
 * rendering, not in an effect, so no frame is painted with the new request beside the old count.
 */
function useWave(interactions: readonly PendingPauseInteraction[], isPositive: boolean) {
  const [state, setState] = useState({ wave: NO_WAVE, wasPositive: true })
  const wave = advanceWave(state.wave, interactions.map(getPauseInteractionKey))
  // Compared by identity: advanceWave has to return the same object when nothing has changed, or
  // this would set state on each render without end.
  if (wave === state.wave) return state
  // The outcome is taken over only when the settled count rises. If the list merely grows, the
  // earlier outcome stays.
  const next = { wave, wasPositive: wave.done > state.wave.done ? isPositive : state.wasPositive }
  // React allows a component to set its own state while it renders and runs it again at once. The
  // new value is also returned, so this pass already works with it.
  setState(next)
  return next
}

/**
 * Whoever had the focus in the card goes on here with the keyboard, unless they are writing. No button gets the focus:
 * the next key could press it.
 */
function useFocusOfHiddenCard() {
  const bar = useRef<HTMLElement>(null)
  // Runs once, when the bar is mounted, and before the browser paints. Later requests in the same
  // bar do not move the focus.
  useLayoutEffect(() => {
    const { activeElement } = document
    // An element under data-away is hidden though it may still hold the focus. The message input
    // is left out, so that somebody who is typing there keeps it.
    const isOutOfSight = activeElement?.closest('[data-away]') && activeElement.id !== messageInputID
    // The body is the active element when nothing has the focus, for example after the focused
    // button was removed. Focus on anything else still in sight stays where it is.
    if (!activeElement || activeElement === document.body || isOutOfSight) bar.current?.focus()
  }, [])
  return bar
}

/** Not one of its buttons: the next key could press it. */
export function focusPendingActionBar(): void {
  // Finds the bar by its class, which therefore must stay on the section in Bar. Does nothing
  // while no bar is drawn.
  document.querySelector<HTMLElement>('.pending-action-bar')?.focus()
}
