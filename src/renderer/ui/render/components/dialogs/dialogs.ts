/**
 * Dialogs that can be opened from anywhere, by name. Each one says in its own file what it takes and answers:
 *
 *     declare module '../../render/components/dialogs/dialogs' {
 *       interface Dialogs { 'json-viewer': { properties: JsonViewerProperties; answer: undefined } }
 *     }
 *
 * and is registered once at start: `registerDialog('json-viewer', JsonViewer)`. Its component comes from
 * `createFreshDialog`, so that it begins anew, and above all others, each time it opens.
 */
import NiceModal, { type NiceModalHandler, type NiceModalHocProps } from '@ebay/nice-modal-react'
import type { FunctionComponent } from 'react'

// biome-ignore lint/suspicious/noEmptyInterface: filled by the dialogs
export interface Dialogs {}

type DialogId = keyof Dialogs & string
type Properties<Id extends DialogId> = Dialogs[Id] extends { properties: infer Given } ? [properties: Given] : []
type Answer<Id extends DialogId> = Dialogs[Id] extends { answer: infer Given } ? Given : never

interface Registration {
  /** Questions wait for each other: one answer must never count for two of them. */
  turn?: Promise<unknown>
  /** What it was opened with the last time. */
  latest?: Record<string, unknown>
}

const registered = new Map<string, Registration>()

export function registerDialog<Id extends DialogId>(
  id: Id,
  dialog: FunctionComponent<(Properties<Id> extends [infer Given extends object] ? Given : object) & NiceModalHocProps>,
  { oneQuestionAtATime = false } = {},
): void {
  registered.set(id, { turn: oneQuestionAtATime ? Promise.resolve() : undefined })
  NiceModal.register(id, dialog)
}

/** Resolves when the dialog has its answer. */
export async function openDialog<Id extends DialogId>(id: Id, ...[properties]: Properties<Id>): Promise<Answer<Id>> {
  const dialog = registered.get(id)
  if (!dialog) throw new Error(`No dialog is registered as "${id}"`)
  const show = () => {
    dialog.latest = { ...(properties as Record<string, unknown> | undefined) }
    return NiceModal.show<Answer<Id>>(id, dialog.latest)
  }
  if (!dialog.turn) return show()

  const answer = dialog.turn.then(nextTask).then(show)
  dialog.turn = answer.catch(() => {}) // whoever asked is told
  return answer
}

/** Forgets one that has faded away with all its state. One that was opened again at that very moment stays. */
export function removeDialog({ id, args, remove }: NiceModalHandler): void {
  const dialog = registered.get(id)
  if (dialog?.latest !== args) return
  remove()
  if (dialog) dialog.latest = undefined // It may hold a text of any length.
}

/** By then the answered dialog has closed, and the key press that leads to a question can't answer it as well. */
const nextTask = () => new Promise<void>(resolve => setTimeout(resolve))
