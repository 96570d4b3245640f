// A tool call that waits for people is on screen twice: as a step of its reply, and in the bar below the chat. Here each
// of the two draws the eye to the other.
import { type RefObject, useEffect, useId, useRef, useState } from 'react'
import { createStore, useStore } from 'zustand'
import { scrollToMessage } from '../../../../platform/ui-state/scroll-messages'

export interface PausedStep {
  sessionId: string
  messageId: string
  toolCallId: string
}

interface Attention {
  highlightedPausedStep: PausedStep | undefined
  /** How often the bar has been asked to show itself. */
  barPulseToken: number
}

const HIGHLIGHT_DURATION_MS = 5000
const REVEAL_LOOKUP_ATTEMPTS = 12
const REVEAL_LOOKUP_INTERVAL_MS = 50
/** The details of a highlighted step open. */
const REVEAL_EXPAND_SETTLE_MS = 250

const attention = createStore<Attention>(() => ({ highlightedPausedStep: undefined, barPulseToken: 0 }))
let highlightTimer: ReturnType<typeof setTimeout> | undefined

/** By step, in the order in which they came. */
const elements = new Map<string, Map<string, HTMLElement>>()

/** Leads to the step, wherever it is in the chat, and makes it stand out. */
export async function revealPausedStep(sessionId: string, messageId: string, toolCallId: string): Promise<void> {
  flashApprovalCardHighlight(sessionId, messageId, toolCallId)
  const find = () => getPausedStepElement(sessionId, messageId, toolCallId)
  let element = find()
  if (!element) scrollToMessage(sessionId, messageId, 'center', 'auto')
  for (let attempt = 0; !element && attempt < REVEAL_LOOKUP_ATTEMPTS; attempt += 1) {
    await wait(REVEAL_LOOKUP_INTERVAL_MS)
    element = find()
  }
  if (!element) return
  await wait(REVEAL_EXPAND_SETTLE_MS)
  // At once: the list takes a glide away from its end for one of its own that people have stopped.
  element.scrollIntoView({ block: 'center' })
}

export function flashApprovalCardHighlight(sessionId: string, messageId: string, toolCallId: string): void {
  clearTimeout(highlightTimer)
  attention.setState({ highlightedPausedStep: { sessionId, messageId, toolCallId } })
  highlightTimer = setTimeout(() => attention.setState({ highlightedPausedStep: undefined }), HIGHLIGHT_DURATION_MS)
}

export function useApprovalCardHighlighted(
  sessionId: string | undefined,
  messageId: string | undefined,
  toolCallId: string,
): boolean {
  return useStore(attention, ({ highlightedPausedStep: step }) => {
    if (!step || !sessionId || !messageId) return false
    return step.sessionId === sessionId && step.messageId === messageId && step.toolCallId === toolCallId
  })
}

export function pulsePendingActionBar(): void {
  attention.setState(({ barPulseToken }) => ({ barPulseToken: barPulseToken + 1 }))
}

export function usePendingActionBarPulseToken(): number {
  return useStore(attention, ({ barPulseToken }) => barPulseToken)
}

/** For the element of a step: while it is active, the step can be revealed. */
export function usePausedStepElementRegistration<Root extends HTMLElement>(
  sessionId: string | undefined,
  messageId: string | undefined,
  toolCallId: string,
  active: boolean,
): RefObject<Root | null> {
  const root = useRef<Root>(null)
  const registrationId = useId()
  useEffect(() => {
    if (!active || !sessionId || !messageId || !root.current) return undefined
    const key = getStepKey(sessionId, messageId, toolCallId)
    const registered = elements.get(key) ?? new Map<string, HTMLElement>()
    elements.set(key, registered.set(registrationId, root.current))
    return () => {
      registered.delete(registrationId)
      if (registered.size === 0) elements.delete(key)
    }
  }, [sessionId, messageId, toolCallId, active, registrationId])
  return root
}

/** Opens and closes with the signal. In between people have their way. */
export function useAutoExpandOnSignal(signal: boolean) {
  const [isExpanded, setExpanded] = useState(signal)
  const [lastSignal, setLastSignal] = useState(signal)
  if (signal !== lastSignal) {
    setLastSignal(signal)
    setExpanded(signal)
  }
  return [isExpanded, setExpanded] as const
}

function getPausedStepElement(sessionId: string, messageId: string, toolCallId: string): HTMLElement | undefined {
  return elements
    .get(getStepKey(sessionId, messageId, toolCallId))
    ?.values()
    .next().value
}

function getStepKey(...step: [sessionId: string, messageId: string, toolCallId: string]): string {
  return JSON.stringify(step)
}

function wait(milliseconds: number): Promise<void> {
  return new Promise(resolve => setTimeout(resolve, milliseconds))
}
