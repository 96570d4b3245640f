import { openChannels } from '../../src/main/door/door'
import type { Service } from '../../src/main/door/services'

/** Starts a service of the main process; what comes back asks it as the page does. */
export function openService(service: Service): (name: string, ...values: unknown[]) => Promise<unknown> {
  const handlers = new Map<string, (window: unknown, ...values: unknown[]) => unknown>()
  const shell = { handle: (name: string, run: any) => handlers.set(name, run) } as any
  openChannels(shell, service.answers ?? {}, service.start?.())
  return async (name, ...values) => handlers.get(name)?.({ pageGone: new AbortController().signal }, ...values)
}
