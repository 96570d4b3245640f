import { systemBus } from '@jellybrick/dbus-next'
import { connectBus, onSignal } from './message-bus'

/** Tells when the machine goes to sleep (true) and wakes (false). Fails where no login service tells it. */
export async function watchPower(run: (sleeps: boolean) => void): Promise<{ close(): void }> {
  const bus = await connectBus(systemBus)
  await onSignal(bus, "interface='org.freedesktop.login1.Manager'", 'PrepareForSleep', sleeps => run(sleeps === true))
  return { close: () => bus.disconnect() }
}
