import type { ChannelName, Handlers } from '../../shared/channels/channels'
import { log } from '../logging/logger'
import type { Shell, ShellWindow } from '../shell/shell'

/** One part of the main process that answers its own channels. */
export interface Service {
  name: string
  /** Puts its handlers in place, before the page loads. They are called only once `start` is done. */
  register?(handle: Shell['handle']): void
  /** Opens what it needs, beside the window. When it fails, its handlers fail with the same error. */
  start?(): Promise<void>
  /** Runs when the program ends. */
  stop?(): Promise<void> | void
}

/** Registers and starts all services; gives the way to stop them. */
export function startServices(services: readonly Service[], shell: Shell): () => Promise<void> {
  for (const service of services) {
    const started = service.start?.()
    started?.catch(error => log.error(`${service.name} could not start:`, error))
    service.register?.((name, run) => shell.handle(name, started ? afterwards(started, run) : run))
  }
  return async () => {
    await Promise.all(
      services.map(async service => {
        try {
          await service.stop?.()
        } catch (error) {
          log.error(`${service.name} could not stop:`, error)
        }
      }),
    )
  }
}

function afterwards<Name extends ChannelName>(
  started: Promise<void>,
  run: Handlers<ShellWindow>[Name],
): Handlers<ShellWindow>[Name] {
  const waiting = async (...args: Parameters<typeof run>) => {
    await started
    return (run as (...args: unknown[]) => unknown)(...args)
  }
  return waiting as Handlers<ShellWindow>[Name]
}
