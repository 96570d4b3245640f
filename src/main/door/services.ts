import type { Databases } from '../database/databases'
import type { Shell, ShellWindow } from '../desktop/shell/shell'
import type { GlobalShortcuts } from '../desktop/window/global-shortcuts'
import { log } from '../logging/logger'
import type { Store } from '../store/store'
import { type Answers, openChannels } from './door'

/** One part of the main process. */
export interface Service {
  name: string
  /** What it answers to the page, but only once `start` is done. */
  answers?: Answers
  /** Opens what it needs, beside the window. When it fails, the service answers with the same error. */
  start?(): Promise<void>
  /** Runs when the program ends. */
  stop?(): Promise<void> | void
}

/** What a service is made of; each takes what it needs. */
export interface ServiceParts {
  /** The folder of everything that the program keeps. */
  userData: string
  shell: Shell
  store: Store
  databases: Databases
  shortcuts: GlobalShortcuts
  debug: boolean
  /** Tells the page, if its window is open. */
  send: ShellWindow['send']
  /** Ends the program, and starts it anew when asked. */
  quit(again: boolean): Promise<void>
  /** Proxy rules for the page and the main process; null for those of the system. */
  setProxy(rules: string | null): Promise<void>
}

export type CreateService = (parts: ServiceParts) => Service

/** Makes and starts all services, before the page loads; gives the way to stop them. */
export function startServices(services: readonly CreateService[], parts: ServiceParts): () => Promise<void> {
  const running = services.map(create => {
    const service = create(parts)
    const started = service.start?.()
    started?.catch(error => log.error(`${service.name} could not start:`, error))
    openChannels(parts.shell, service.answers ?? {}, started)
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
