/** A channel from the page to the main process; the type names its arguments and its result. */
export interface Channel<Call extends (...args: never[]) => unknown> {
  /** Never there at run time: it only carries the type. */
  readonly call?: Call
}

export function channel<Call extends (...args: never[]) => unknown>(): Channel<Call> {
  return {}
}
