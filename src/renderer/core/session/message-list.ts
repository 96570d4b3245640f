/**
 * Edits of one list of messages that stay fast in very long chats.
 *
 * While a reply streams, its list is written many times a second, and each write has to know where the reply stands or
 * whether an id is taken. So the first write to a list notes the place of each message, and every list made from it
 * here shares these notes. They always name every message of the list, but a place is only where to look first: later
 * edits move messages, and other lists that share the notes may hold them elsewhere.
 *
 * Noting 10,000 messages takes some milliseconds, every write after that some microseconds. So hand on the lists that
 * these functions return rather than copies of them.
 */
import type { Message } from '../../../shared/session/message'
import { changeItems } from '../change-items'

type Places = Map<string, number>

/** Null for a damaged list that holds an id twice: there every message has to be looked at. */
const placesOfLists = new WeakMap<readonly Message[], Places | null>()

/** Where the message stands, or -1. */
export function indexOfMessage(list: readonly Message[], messageId: string): number {
  const places = placesOfLists.get(list)
  if (!places) return list.findIndex(message => message.id === messageId)
  const place = places.get(messageId)
  return place === undefined ? -1 : searchAround(list, messageId, place)
}

/** Puts a message at an index. A list that already has one with its id is returned as it is. */
export function insertMessageAt(list: Message[], index: number, message: Message): Message[] {
  const places = notePlaces(list)
  if (indexOfMessage(list, message.id) >= 0) return list
  places?.set(message.id, index)
  return sharePlaces(places, list.toSpliced(index, 0, message))
}

/** Changes every message with this id. Without one, or when the change gives the message back, the list stays itself. */
export function changeMessage(list: Message[], messageId: string, change: (message: Message) => Message): Message[] {
  const places = notePlaces(list)
  if (!places) return changeItems(list, message => (message.id === messageId ? change(message) : message))
  const index = indexOfMessage(list, messageId)
  const message = list[index]
  if (!message) return list
  const changed = change(message)
  return changed === message ? list : sharePlaces(places, list.with(index, changed))
}

/** Without the message, or the list itself when it has none with this id. */
export function removeMessage(list: Message[], messageId: string): Message[] {
  if (indexOfMessage(list, messageId) < 0) return list
  const places = placesOfLists.get(list)
  const remaining = list.filter(message => message.id !== messageId)
  return places ? sharePlaces(places, remaining) : remaining
}

function notePlaces(list: readonly Message[]): Places | null {
  const known = placesOfLists.get(list)
  if (known !== undefined) return known
  const places: Places = new Map()
  for (const [index, message] of list.entries()) places.set(message.id, index)
  const complete = places.size === list.length ? places : null
  placesOfLists.set(list, complete)
  return complete
}

function sharePlaces(places: Places | null, list: Message[]): Message[] {
  placesOfLists.set(list, places)
  return list
}

function searchAround(list: readonly Message[], messageId: string, place: number): number {
  const start = Math.min(place, list.length - 1)
  for (let distance = 0; distance < list.length; distance++) {
    if (list[start - distance]?.id === messageId) return start - distance
    if (list[start + distance]?.id === messageId) return start + distance
  }
  return -1
}
