/** In bytes. No service that we ask has more to say at once; files have limits of their own. */
const LONGEST_ANSWER = 16 * 1024 * 1024

/**
 * For reading an answer as a whole. Nobody knows beforehand how long it is, and some services go on for ever: then reading
 * fails, and the connection ends.
 */
export function boundedAnswer(
  answer: { readonly body: unknown },
  longest = LONGEST_ANSWER,
  problem = `The service answers with more than ${longest} bytes`,
): Response {
  let size = 0
  const counter = new TransformStream<Uint8Array, Uint8Array<ArrayBuffer>>({
    transform(piece, controller) {
      size += piece.length
      if (size > longest) throw new Error(problem)
      controller.enqueue(piece as Uint8Array<ArrayBuffer>)
    },
  })
  // Node has two kinds of answers, whose bodies differ in their types alone.
  return new Response((answer.body as ReadableStream<Uint8Array> | null)?.pipeThrough(counter))
}
