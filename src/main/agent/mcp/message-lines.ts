const LINE_FEED = 10

/** Puts messages together that come as lines of JSON, cut anywhere. */
export class MessageLines {
  private begun: Buffer[] = []
  private size = 0

  constructor(private readonly longest: number) {}

  /** The messages that this piece completes. Servers also print what is none, such as a greeting; it is left out. */
  read(piece: Buffer): object[] {
    const messages: object[] = []
    let start = 0
    for (let end = piece.indexOf(LINE_FEED); end !== -1; end = piece.indexOf(LINE_FEED, start)) {
      const message = parseMessage(Buffer.concat([...this.begun, piece.subarray(start, end)]).toString())
      if (message) messages.push(message)
      this.begun = []
      this.size = 0
      start = end + 1
    }
    this.begun.push(piece.subarray(start))
    this.size += piece.length - start
    if (this.size > this.longest) throw new Error(`The server sent a message of more than ${this.longest} bytes`)
    return messages
  }
}

function parseMessage(line: string): object | null {
  try {
    const value: unknown = JSON.parse(line)
    return typeof value === 'object' ? value : null
  } catch {
    return null
  }
}
