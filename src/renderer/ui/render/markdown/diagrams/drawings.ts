import { DrawingTimeLimitError } from '../../../../agent/image/draw-apart'
import { calculateSvgRasterSize, drawSvg } from '../../../../agent/image/rasterise-svg'
import { translate } from '../../../../locales/translate'
import { getLogger } from '../../../../platform/logging/logger'
import { toastActions } from '../../../../platform/ui-state/toasts'
import { uiStore, type ViewerButton } from '../../../../platform/ui-state/ui-store'
import { keepResults, Passing } from '../keep-results'
import { TaskWorker } from '../task-worker'
import type { DiagramReply, DiagramRequest } from './diagram-worker'

const log = getLogger('drawings')

/** In pixels. The browser gives no larger picture than its memory allows, and nothing where it doesn't. */
const LONGEST_SIDE = 2400

const worker = new TaskWorker<DiagramRequest, DiagramReply>(
  () => new Worker(new URL('./diagram-worker.ts', import.meta.url), { type: 'module', name: 'diagrams' }),
)

export const DIAGRAM_TAKES_TOO_LONG = { error: 'The diagram takes too long to draw.' }

/** What the source of a diagram draws. */
export const diagrams = keepResults<DiagramRequest, DiagramReply>(
  ({ source, theme }) => `${theme} ${source}`,
  async diagram => (await worker.ask(diagram)) ?? new Passing(DIAGRAM_TAKES_TOO_LONG),
)

/** The picture of an SVG text, empty where it can't be drawn. */
export const previews = keepResults<string, string>(svg => svg, drawPreview)

/** The same for a picture whose address holds its SVG text. */
export const inlinePictures = keepResults<string, string>(
  address => address,
  async address => drawPreview(await (await fetch(address)).text()),
)

async function drawPreview(svg: string): Promise<string | Passing<string>> {
  try {
    return await drawSvg(svg, (width, height) =>
      calculateSvgRasterSize(width, height, { maxOutputDimension: LONGEST_SIDE }),
    )
  } catch (error) {
    const nothing = reportFailure(error)
    return error instanceof DrawingTimeLimitError ? new Passing(nothing) : nothing
  }
}

function reportFailure(error: unknown): string {
  log.warn('The drawing can’t be shown:', error)
  return ''
}

interface ShownDrawing {
  /** The address of what people save in place of the picture. */
  source?: string
  extraButtons?: ViewerButton[]
}

/** Shows an SVG text in large, on the ground that it has on the page. */
export async function showDrawing(svg: string, { source, extraButtons }: ShownDrawing = {}): Promise<void> {
  const fillViewer = (width: number, height: number) => {
    const scale = LONGEST_SIDE / Math.max(width, height)
    return { width: Math.ceil(width * scale), height: Math.ceil(height * scale) }
  }
  const url = await drawSvg(svg, fillViewer, getComputedStyle(document.body).backgroundColor).catch(reportFailure)
  if (url) uiStore.getState().setPictureShow({ picture: { url, source }, extraButtons })
  else toastActions.add(translate('Preview not available'))
}
