/// <reference path="./x11-package.d.ts" />
import x11, { type Client } from 'x11'

/** A connection to the X server, with the two calls that everybody needs. */
export interface X11Display {
  client: Client
  root: number
  atom(name: string): Promise<number>
  /** The numbers that a window's property holds; none when it is not set. */
  read(window: number, property: number): Promise<number[]>
  close(): void
}

export async function connectX11(): Promise<X11Display> {
  const { client, screen } = await ask<Parameters<Parameters<typeof x11.createClient>[0]>[1]>(done =>
    x11.createClient(done),
  )
  client.on('error', () => {}) // the window that it was about has just gone
  return {
    client,
    root: screen[0]?.root ?? 0,
    atom: name => ask<number>(done => client.InternAtom(false, name, done)),
    async read(window, property) {
      const { data } = await ask<{ data: Buffer }>(done => client.GetProperty(0, window, property, 0, 0, 4096, done))
      return Array.from({ length: data.length / 4 }, (_, index) => data.readUInt32LE(index * 4))
    },
    close: () => client.terminate(),
  }
}

/** Turns the package's callback into a promise. */
export function ask<Value>(request: (done: (error: Error | null, value: Value) => void) => void): Promise<Value> {
  return new Promise((resolve, reject) => request((error, value) => (error ? reject(error) : resolve(value))))
}
