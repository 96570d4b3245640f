import { EventEmitter } from 'node:events'

/** Events with typed arguments; a listener is removed by the function that `on` returns. */
export class Emitter<Events extends Record<keyof Events, unknown[]>> {
  private readonly emitter = new EventEmitter()

  on<Name extends keyof Events & string>(event: Name, run: (...args: Events[Name]) => void): () => void {
    const listener = (args: Events[Name]) => run(...args)
    this.emitter.on(event, listener)
    return () => this.emitter.off(event, listener)
  }

  protected emit<Name extends keyof Events & string>(event: Name, ...args: Events[Name]): void {
    this.emitter.emit(event, args)
  }
}
