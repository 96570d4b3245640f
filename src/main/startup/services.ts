import type { ChannelName, Handlers } from '../../shared/channels/channels'
import { log } from '../logging/logger'
import type { Shell, ShellWindow } from '../shell/shell'
import type { Store } from '../store/store'
import type { GlobalShortcuts } from '../window/global-shortcuts'

/** One part of the main process. It answers its channels as soon as it is made, but only once `start` is done. */
export interface Service {
  name: string
  /** Opens what it needs, beside the window. When it fails, its handlers fail with the same error. */
  start?(): Promise<void>
  /** Runs when the program ends. */
  stop?(): Promise<void> | void
}

/** Makes a service of the parts that it needs; what can fail belongs into its `start`. */
export type CreateService = (parts: ServiceParts) => Service

export interface ServiceParts extends ProgramParts {
  /** Answers a channel of the page. */
  handle: Shell['handle']
}

/** What the start-up sequence has built when the services come. */
export interface ProgramParts {
  shell: Shell
  store: Store
  shortcuts: GlobalShortcuts
  debug: boolean
  /** Tells the page, if its window is open. */
  send: ShellWindow['send']
  /** Ends the program, and starts it anew when asked. */
  quit(again: boolean): Promise<void>
  /** Proxy rules for the page and the main process; null for direct connections. */
  setProxy(rules: string | null): Promise<void>
}

/** Makes and starts all services, before the page loads; gives the way to stop them. */
export function startServices(services: readonly CreateService[], parts: ProgramParts): () => Promise<void> {
  const running = services.map(create => {
    let started: Promise<void> | undefined
    const service = create({
      ...parts,
      handle: (name, run) =>
        parts.shell.handle(
          name,
          afterwards(() => started, run),
        ),
    })
    started = service.start?.()
    started?.catch(error => log.error(`${service.name} could not start:`, error))
    return service
  })
  return async () => {
    await Promise.all(
      running.map(async service => {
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
  started: () => Promise<void> | undefined,
  run: Handlers<ShellWindow>[Name],
): Handlers<ShellWindow>[Name] {
  const answer = run as (...args: unknown[]) => unknown
  const waiting = (...args: unknown[]) => started()?.then(() => answer(...args)) ?? answer(...args)
  return waiting as Handlers<ShellWindow>[Name]
}
