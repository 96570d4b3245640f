// A worker thread: cuts the text that it was started with into chunks.
import { workerData } from 'node:worker_threads'
import { tellResult } from '../../threads/in-thread'
import { cutIntoChunks } from './chunking'

tellResult(await cutIntoChunks(workerData))
