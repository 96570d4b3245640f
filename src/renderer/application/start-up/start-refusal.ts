/** The program does not start, and this is no fault of it: people read why, and what they can do. */
export class StartRefusal extends Error {
  override readonly name = 'StartRefusal'

  constructor(
    readonly title: string,
    text: string,
    readonly action?: { label: string; run(): Promise<void> },
  ) {
    super(text)
  }
}
