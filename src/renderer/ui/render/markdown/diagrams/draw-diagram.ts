import { LRUCache } from 'lru-cache'
import { TaskWorker } from '../task-worker'
import type { DiagramReply, DiagramRequest } from './diagram-worker'

/** As people scroll rows are drawn again, and each would jump from nothing to its full height. */
const finished = new LRUCache<string, DiagramReply>({
  maxSize: 8_000_000,
  sizeCalculation: drawing => JSON.stringify(drawing).length,
})

const diagramWorker = new TaskWorker<DiagramRequest, DiagramReply>(
  () => new Worker(new URL('./diagram-worker.ts', import.meta.url), { type: 'module', name: 'diagrams' }),
)

const getKey = ({ source, theme }: DiagramRequest) => `${theme} ${source}`

/** What is known already, at once. */
export const getDiagram = (request: DiagramRequest) => finished.get(getKey(request))

export async function drawDiagram(request: DiagramRequest): Promise<DiagramReply> {
  const known = getDiagram(request)
  if (known) return known
  const drawing = (await diagramWorker.ask(request)) ?? { error: 'The diagram takes too long to draw.' }
  finished.set(getKey(request), drawing)
  return drawing
}
