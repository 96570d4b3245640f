// A worker thread: reads one file, whose path it was started with.
import { parentPort, workerData } from 'node:worker_threads'
import { handLinesTo } from '../../logging/logger'
import { installCanvasSubstitutes } from './canvas-substitutes'
import { parseFile } from './parse-file'
import type { ThreadMessage } from './parser-threads'

const tell = (message: ThreadMessage) => parentPort?.postMessage(message)

handLinesTo((...line) => tell({ line }))
installCanvasSubstitutes()
tell({ text: await parseFile(workerData) })
