// A worker thread: reads one file, whose path it was started with.
import { workerData } from 'node:worker_threads'
import { tellResult } from '../../../threads/in-thread'
import { installCanvasSubstitutes } from './canvas-substitutes'
import { parseFile } from './parse-file'

installCanvasSubstitutes()
tellResult(await parseFile(workerData))
