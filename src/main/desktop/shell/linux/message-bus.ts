/*
 * Opens a bus connection that survives later errors, and subscribes to signals on it.
 */
import type { EventEmitter } from 'node:events'
import { Message, type MessageBus } from '@jellybrick/dbus-next'

export async function connectBus(open: () => MessageBus): Promise<MessageBus> {
  const bus = open()
  const events: EventEmitter = bus
  // Fails if the connection breaks before it is ready.
  await new Promise((resolve, reject) => events.once('connect', resolve).once('error', reject))
  events.on('error', () => {}) // the bus has gone, and with it what was asked of it
  return bus
}

export async function onSignal(
  bus: MessageBus,
  rule: string,
  member: string,
  run: (...body: unknown[]) => void,
): Promise<void> {
  // Listens before asking for the signals, so that none slips by. Only the member is compared
  // here, so run must check whatever else matters to it.
  bus.on('message', message => {
    if (message.member === member) run(...message.body)
  })
  await bus.call(
    new Message({
      destination: 'org.freedesktop.DBus',
      path: '/org/freedesktop/DBus',
      interface: 'org.freedesktop.DBus',
      member: 'AddMatch',
      signature: 's',
      body: [`type='signal',member='${member}',${rule}`],
    }),
  )
}
