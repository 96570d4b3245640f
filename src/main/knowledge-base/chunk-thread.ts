// A worker thread: cuts the text that it was started with into chunks.
import { workerData } from 'node:worker_threads'
import { CarrowDocument } from '../retrieval/documents/carrow-document'
import { tellResult } from '../threads/in-thread'

const chunks = await CarrowDocument.fromText(workerData).chunk({ strategy: 'recursive', maxSize: 1200, overlap: 150 })
tellResult(chunks.map(({ text }) => text))
