// The page's way to the main process and back.
import type { EventName, Events, Invoke } from '../shared/channels/channels'
import { type Call, decode, encode, type Reply } from '../shared/channels/message'

export interface Connection {
  /** Rejects with the name, message and code that the failure had in the main process. */
  invoke: Invoke
  /**
   * Returns a function that ends this one subscription.
   */
  on<Name extends EventName>(event: Name, run: (...payload: Events[Name]) => void): () => void
}

interface WaitingCall {
  resolve(value: unknown): void
  reject(error: Error): void
}

/**
 * All calls and events share one socket. A reply finds its call by id, while an event goes by name
 * to whoever has subscribed.
 */
export function connect(address: string): Connection {
  const calls = new Map<number, WaitingCall>()
  const listeners = new Map<string, Set<(payload: unknown[]) => void>>()
  let lastId = 0

  const socket = new WebSocket(address)
  socket.binaryType = 'arraybuffer'
  const opened = new Promise(resolve => socket.addEventListener('open', resolve))
  socket.addEventListener('message', ({ data }) => receive(decode(data) as Reply))
  socket.addEventListener('close', () => {
    // No reply can arrive any more, so calls still waiting would otherwise hang forever.
    for (const call of calls.values()) call.reject(new Error(GONE))
    calls.clear()
  })

  function receive(reply: Reply): void {
    if ('event' in reply) {
      // An event without subscribers is dropped, not kept for later ones.
      for (const run of listeners.get(reply.event) ?? []) run(reply.payload)
      return
    }
    const call = calls.get(reply.id)
    calls.delete(reply.id)
    if ('error' in reply) call?.reject(Object.assign(new Error(), reply.error))
    else call?.resolve(reply.result)
  }

  function invoke(channel: string, ...args: unknown[]): Promise<unknown> {
    return new Promise((resolve, reject) => {
      // Closing and closed both rank above OPEN. A call made after the close event would find
      // nobody left to reject it.
      if (socket.readyState > WebSocket.OPEN) return reject(new Error(GONE))
      const call: Call = { id: ++lastId, channel, args }
      // Encoding comes before the call is noted: if it throws, the promise rejects and no entry
      // stays behind in `calls`.
      const message = encode(call)
      calls.set(call.id, { resolve, reject })
      // Calls made while the socket still connects wait for `opened`, whose callbacks run in the
      // order in which they were added, so the messages keep their order.
      if (socket.readyState === WebSocket.OPEN) socket.send(message)
      else void opened.then(() => socket.send(message))
    })
  }

  return {
    invoke: invoke as Invoke,
    on<Name extends EventName>(event: Name, callback: (...payload: Events[Name]) => void) {
      // Each subscription has a function of its own, as one callback may subscribe twice.
      const run = (payload: unknown[]) => callback(...(payload as Events[Name]))
      const running = listeners.get(event) ?? new Set()
      listeners.set(event, running.add(run))
      return () => void running.delete(run)
    },
  }
}

const GONE = 'The main process has gone'
