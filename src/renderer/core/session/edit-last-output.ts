import type { MessageContentPart } from '../../../shared/session/message'
import { getVisibleTextPartIndexes } from './message-text'

/** Takes only the last visible text of an edited reply; reasoning, tool calls and earlier texts keep their stored form. */
export function applyLastOutputTextEdit(
  stored: MessageContentPart[],
  edited: readonly MessageContentPart[],
): MessageContentPart[] {
  const index = getVisibleTextPartIndexes(stored).at(-1)
  if (index !== undefined) {
    const part = edited[index]
    return part?.type === 'text' ? stored.with(index, { type: 'text', text: part.text }) : stored
  }
  const behindStored = edited[stored.length]
  const added = behindStored?.type === 'text' || edited.length !== 1 ? behindStored : edited[0]
  return added?.type === 'text' ? [...stored, { type: 'text', text: added.text }] : stored
}
