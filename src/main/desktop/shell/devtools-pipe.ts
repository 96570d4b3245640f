// Steers the browser with its DevTools protocol, over pipes that only its parent process has.
import type { Readable, Writable } from 'node:stream'

/** The part of the protocol that the shell uses. */
export interface Commands {
  'Browser.close'(): void
  'Browser.getWindowForTarget'(params: { targetId: string }): { windowId: number }
  'Browser.getWindowBounds'(params: { windowId: number }): { bounds: WindowBounds & { windowState: WindowState } }
  'Browser.setWindowBounds'(params: {
    windowId: number
    /**
     * Either a place and size or a state, in separate calls: the protocol refuses minimized,
     * maximized or fullscreen together with bounds.
     */
    bounds: Partial<WindowBounds> | { windowState: WindowState }
  }): void
  'Browser.setDownloadBehavior'(params: { behavior: 'default'; eventsEnabled: true }): void
  'Browser.setPermission'(params: { permission: { name: string }; setting: 'granted'; origin: string }): void
  'DOM.getFileInfo'(params: { objectId: string }): { path: string }
  'Emulation.getScreenInfos'(): { screenInfos: ScreenInfo[] }
  'Extensions.loadUnpacked'(params: { path: string }): { id: string }
  'Fetch.enable'(params: {
    patterns: { urlPattern: string; resourceType: string; requestStage: 'Request' | 'Response' }[]
  }): void
  'Fetch.continueRequest'(params: { requestId: string }): void
  'Fetch.continueResponse'(params: { requestId: string; responseCode: number; responseHeaders: Header[] }): void
  'Fetch.failRequest'(params: { requestId: string; errorReason: 'Aborted' }): void
  'Fetch.fulfillRequest'(params: { requestId: string; responseCode: number; responseHeaders: Header[] }): void
  'Input.dispatchKeyEvent'(params: { type: 'rawKeyDown'; commands: string[] }): void
  'Page.addScriptToEvaluateOnNewDocument'(params: { source: string }): void
  'Page.bringToFront'(): void
  'Page.close'(): void
  'Page.enable'(): void
  'Page.handleJavaScriptDialog'(params: { accept: boolean }): void
  'Page.reload'(): void
  'Page.setLifecycleEventsEnabled'(params: { enabled: true }): void
  'Runtime.evaluate'(params: { expression: string; awaitPromise?: boolean }): {
    /**
     * A script that throws still resolves the call, with `exceptionDetails` set, so callers have
     * to look there. `objectId` comes only when the value is an object.
     */
    result: { objectId?: string }
    exceptionDetails?: object
  }
  'Runtime.runIfWaitingForDebugger'(): void
  'Storage.setCookies'(params: { cookies: Cookie[] }): void
  'Target.attachToTarget'(params: { targetId: string; flatten: true }): { sessionId: string }
  'Target.closeTarget'(params: { targetId: string }): void
  'Target.detachFromTarget'(params: { sessionId: string }): void
  'Target.getTargets'(params: { filter: { type: string }[] }): { targetInfos: TargetInfo[] }
  'Target.openDevTools'(params: { targetId: string }): void
  'Target.setAutoAttach'(params: {
    autoAttach: true
    /**
     * When true, a new target stands still until `Runtime.runIfWaitingForDebugger` is sent to its
     * session.
     */
    waitForDebuggerOnStart: boolean
    /**
     * Sessions share this one pipe, told apart by the `sessionId` on each message, rather than
     * being wrapped in messages of their parent.
     */
    flatten: true
    filter: readonly { type: string }[]
  }): void
  'Target.setDiscoverTargets'(params: { discover: true; filter: { type: string }[] }): void
}

/**
 * Parameters of each event by its name. This only types them: nothing filters at run time, so an
 * event that is not listed here reaches the listener too.
 */
export interface BrowserEvents {
  'Browser.downloadProgress': { state: 'inProgress' | 'completed' | 'canceled'; filePath?: string }
  'Fetch.requestPaused': PausedRequest & { frameId: string }
  'Page.javascriptDialogOpening': { type: string }
  'Page.lifecycleEvent': { frameId: string; name: string }
  'Page.windowOpen': { url: string }
  'Target.attachedToTarget': { sessionId: string; targetInfo: TargetInfo }
  'Target.detachedFromTarget': { sessionId: string }
  'Target.targetDestroyed': { targetId: string }
  'Target.targetCrashed': { targetId: string; status: string; errorCode: number }
}

/**
 * Turns the table into a union with one member for each event, so that a switch on `method` also
 * narrows `params`. `sessionId` is absent on events of the browser itself.
 */
export type BrowserEvent = {
  [Name in keyof BrowserEvents]: { method: Name; params: BrowserEvents[Name]; sessionId?: string }
}[keyof BrowserEvents]

export interface WindowBounds {
  left: number
  top: number
  width: number
  height: number
}
export type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullscreen'
export interface Header {
  name: string
  value: string
}
export interface Cookie {
  url: string
  name: string
  value: string
  sameSite: 'Strict'
  httpOnly?: boolean
}
export interface TargetInfo {
  targetId: string
  type: string
  url: string
}
interface ScreenInfo extends WindowBounds {
  id: string
  availLeft: number
  availTop: number
  availWidth: number
  availHeight: number
}
/**
 * `responseStatusCode` or `responseErrorReason` is present only when the request is paused at its
 * response; without both it has not been sent yet.
 */
export interface PausedRequest {
  requestId: string
  redirectedRequestId?: string
  resourceType: string
  request: { url: string; method: string; headers: Record<string, string> }
  responseStatusCode?: number
  responseErrorReason?: string
  responseHeaders?: Header[]
}

/**
 * Carries the `id` of the call it answers; a failed call has `error` in place of a result.
 */
type Answer = { id: number; result: unknown; error?: { message: string } }

/**
 * Sends numbered calls and matches the answers to them by number, so answers may come in any order
 * and many calls can wait at once. Messages without a number of ours are events and go to
 * `onEvent`. Once either stream fails or closes, waiting and later calls reject.
 */
export class DevToolsPipe {
  /**
   * Goes to true once and never back.
   */
  closed = false
  private lastId = 0
  /**
   * Calls without an answer yet, by id. An entry leaves when its answer comes or when the pipe
   * closes.
   */
  private readonly calls = new Map<
    number,
    { name: string; resolve(result: unknown): void; reject(error: Error): void }
  >()

  /** Messages are JSON texts that each end in a zero byte. */
  constructor(
    private readonly output: Writable,
    input: Readable,
    private readonly onEvent: (event: BrowserEvent) => void,
  ) {
    // Pieces of a message whose zero byte has not come yet. They stay bytes until it is whole,
    // since a chunk can end in the middle of a UTF-8 character.
    let begun: Buffer[] = []
    input.on('data', (data: Buffer) => {
      let start = 0
      // One chunk can hold several messages or a part of one. With "ab", zero, "cd", zero, "e" the
      // zeros are at 2 and 5: "ab" and "cd" are received, and "e" waits in `begun`. JSON escapes a
      // zero within a string, so the byte only ever ends a message.
      for (let end = data.indexOf(0); end >= 0; end = data.indexOf(0, start)) {
        this.receive(JSON.parse(Buffer.concat([...begun, data.subarray(start, end)]).toString()))
        begun = []
        start = end + 1
      }
      if (start < data.length) begun.push(data.subarray(start))
    })
    // Up to four of these can fire for one end; `close` may run again, as it then finds no calls
    // left. Without an error listener, a failed write would throw as an uncaught exception.
    for (const stream of [output, input]) stream.on('error', () => this.close()).on('close', () => this.close())
  }

  /** Calls of one page name its session; the others go to the browser. */
  send<Name extends keyof Commands>(
    name: Name,
    params?: Parameters<Commands[Name]>[0],
    sessionId?: string,
  ): Promise<ReturnType<Commands[Name]>>
  send(name: string, params: object = {}, sessionId?: string): Promise<unknown> {
    if (this.closed) return Promise.reject(new Error(`${name}: the browser has gone`))
    const id = ++this.lastId
    return new Promise((resolve, reject) => {
      // Entered before the write, so that an answer always finds its call.
      this.calls.set(id, { name, resolve, reject })
      // JSON leaves out an undefined `sessionId`, which addresses the browser itself.
      this.output.write(`${JSON.stringify({ id, method: name, params, sessionId })}\0`)
    })
  }

  private receive(message: Answer | BrowserEvent): void {
    if ('method' in message) {
      this.onEvent(message)
      return
    }
    const call = this.calls.get(message.id)
    // Removed whether it succeeded or failed; an answer with an unknown id is dropped by the `?.`
    // below.
    this.calls.delete(message.id)
    if (message.error) call?.reject(new Error(`${call.name}: ${message.error.message}`))
    else call?.resolve(message.result)
  }

  private close(): void {
    this.closed = true
    for (const call of this.calls.values()) call.reject(new Error(`${call.name}: the browser has gone`))
    this.calls.clear()
  }
}
