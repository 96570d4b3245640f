/** Draws diagrams beside the page: a large one takes more than a second. */
import mermaid from 'mermaid'

export interface DiagramRequest {
  source: string
  theme: 'light' | 'dark'
}

/** The drawing, or what is wrong with its source. */
export type DiagramReply = { id: string; svg: string; width?: number } | { error: string }

addEventListener('message', async ({ data }: MessageEvent<DiagramRequest>) => {
  postMessage(await draw(data).catch((error): DiagramReply => ({ error: getErrorReason(error) })))
})

async function draw({ source, theme }: DiagramRequest): Promise<DiagramReply> {
  // The theme holds for all that is drawn from now on.
  mermaid.initialize({ theme: theme === 'light' ? 'default' : 'dark', suppressErrorRendering: true })
  const id = `mermaidtmp${Math.random().toString(36).slice(2, 15)}`
  const { svg } = await mermaid.render(id, source)
  const [, width] = /viewBox="[-\d.]+ [-\d.]+ ([\d.]+)/.exec(svg) ?? []
  return { id, svg: withoutWebPictures(svg), width: width ? Math.ceil(Number(width)) : undefined }
}

/** Whoever shows one asks at its address for it, and a model can put there what it knows. The renderer escapes all labels. */
const withoutWebPictures = (svg: string) => svg.replace(/(<image\b[^>]*?) href="(?!data:)[^"]*"/g, '$1')

const getErrorReason = (error: unknown) => (error instanceof Error ? error.message || error.name : String(error))
