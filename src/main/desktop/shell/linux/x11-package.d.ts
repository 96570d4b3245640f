/** The part of the package that the shell uses. */
declare module 'x11' {
  // The error is null on success; ask relies on that to choose between resolving and rejecting.
  type Callback<Value = void> = (error: Error | null, value: Value) => void

  // Compare the name first: it tells TypeScript which other fields there are.
  export type Event =
    | { name: 'CreateNotify'; wid: number }
    | { name: 'PropertyNotify'; wid: number; atom: number }
    | { name: 'ShapeNotify'; window: number; kind: number; width: number }
    | { name: 'KeyPress'; keycode: number; buttons: number }

  /** What of a window can be seen. */
  export interface Shape {
    Op: { Set: number }
    Kind: { Bounding: number }
    /**
     * With 1 the window's ShapeNotify events arrive, with 0 they stop.
     */
    SelectInput(window: number, on: 0 | 1): void
    /**
     * An empty list leaves the window no area at all, which is how removeShape hides it.
     */
    Rectangles(operation: number, kind: number, window: number, x: number, y: number, rectangles: number[][]): void
    /** Without a bitmap (0) all of it. */
    Mask(operation: number, kind: number, window: number, x: number, y: number, bitmap: number): void
  }

  export interface Client {
    /** Fails where the server lacks the extension. */
    require(extension: 'shape', done: Callback<Shape>): void
    /**
     * Both ends are valid keycodes: 8 to 255 would be 248 keys.
     */
    display: { min_keycode: number; max_keycode: number }
    eventMask: Record<'PropertyChange' | 'SubstructureNotify', number>
    /**
     * Needs a listener, as an emitter throws an error that nobody listens for.
     */
    on(event: 'error', run: (error: Error) => void): void
    on(event: 'event', run: (event: Event) => void): void
    on(event: 'end', run: () => void): void
    /**
     * Takes the very function that was given to on.
     */
    off(event: 'event', run: (event: Event) => void): void
    terminate(): void
    /**
     * With false the server makes an atom for a name that it doesn't know yet.
     */
    InternAtom(existing: boolean, name: string, done: Callback<number>): void
    /**
     * Offset and length count units of four bytes, so a length of 4096 reads up to 16384 bytes.
     * Type 0 accepts any type.
     */
    GetProperty(
      remove: number,
      window: number,
      name: number,
      type: number,
      offset: number,
      length: number,
      done: Callback<{ data: Buffer }>,
    ): void
    /**
     * Mode 0 replaces the old value; bits is the size of each value.
     */
    ChangeProperty(mode: number, window: number, name: number, type: number, bits: 8 | 32, values: number[]): void
    ChangeWindowAttributes(window: number, values: { eventMask: number } | { backgroundPixmap: number }): void
    QueryTree(window: number, done: Callback<{ children: number[] }>): void
    MapWindow(window: number): void
    UnmapWindow(window: number): void
    SetInputFocus(window: number, revertTo: number): void
    SendClientMessage(destination: number, about: number, type: number, bits: 32, values: number[]): void
    /**
     * Gives a row of symbols for each keycode, starting with first.
     */
    GetKeyboardMapping(first: number, count: number, done: Callback<number[][]>): void
    /** Without an answer of its own: calls back when the server has done it, or with its refusal. */
    GrabKey(
      window: number,
      ownerEvents: number,
      modifiers: number,
      key: number,
      pointerMode: number,
      keyboardMode: number,
      done: Callback,
    ): void
    /**
     * Key 0 with modifiers 0x8000 stands for all the grabs that this client has on the window.
     */
    UngrabKey(window: number, key: number, modifiers: number): void
  }

  const x11: {
    createClient(done: Callback<{ client: Client; screen: { root: number }[] }>): void
    /**
     * A name that isn't in the table gives undefined, although the type doesn't say so.
     */
    keySyms: Record<string, { code: number }>
  }
  export default x11
}
