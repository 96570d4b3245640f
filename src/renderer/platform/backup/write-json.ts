import { keepPiece, type PieceText, putTogether, takeApart } from '../storage/local-values/record-pieces'

const SLICE_MILLISECONDS = 4

/** The JSON text of a record, in slices, so that the page goes on also with a long chat. The record is frozen on the way. */
export async function writeJson(value: unknown): Promise<Blob> {
  const pieces = new Map<number, PieceText>()
  const steps = takeApart(value, new WeakMap())
  let end = performance.now() + SLICE_MILLISECONDS
  while (true) {
    const step = steps.next()
    if (step.done) return new Blob([putTogether(step.value, number => pieces.get(number) ?? '')])
    keepPiece(pieces, step.value)
    if (performance.now() < end) continue
    await scheduler.postTask(() => {})
    end = performance.now() + SLICE_MILLISECONDS
  }
}
