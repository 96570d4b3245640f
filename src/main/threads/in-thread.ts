// What the programs of threads share.
import { parentPort } from 'node:worker_threads'
import { handLinesTo } from '../logging/logger'
import type { ThreadMessage } from './run-in-thread'

const tell = (message: ThreadMessage<unknown>) => parentPort?.postMessage(message)

handLinesTo((...line) => tell({ line }))

export const tellResult = (result: unknown) => tell({ result })
