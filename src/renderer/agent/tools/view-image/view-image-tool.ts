// Lets a model see pictures: what it has drawn in its chat's room, or a file of the user.
import type { ModelMessage, ToolResultPart } from 'ai'
import { encodeBase64 } from '../../../../shared/base64'
import { asRecord, stringField } from '../../../../shared/records'
import {
  buildViewImageToolResultContent,
  VIEW_IMAGE_MAX_SOURCE_DIMENSION,
  VIEW_IMAGE_MAX_SOURCE_PIXELS,
  VIEW_IMAGE_TOOL_NAME,
  type ViewedImage,
  viewImageAttachmentNotice,
} from '../../../core/agent-texts/view-image'
import { platform } from '../../../platform/desktop/platform'
import { getLogger } from '../../../platform/logging/logger'
import { storage } from '../../../platform/storage'
import { StorageKeyGenerator } from '../../../platform/storage/storage-keys'
import { mediaTypeFromExtension, mediaTypeFromMagicBytes } from '../../image/media-type'
import { readRasterImageBounds } from '../../image/raster-bounds'
import { svgToPngBase64 } from '../../image/rasterise-svg'
import { getImageBase64AndResize, LONGEST_SIDE } from '../../image/resize-image'
import type { SandboxProvider } from '../../sandbox/sandbox-provider'
import { isAbsolutePath, resolveToolPath } from '../../sandbox/tool-paths'
import type { ToolCallContext, ToolGroup } from '../tool-group'
import { toolInput } from '../tool-input'
import { placeViewedImages } from './place-images'

const log = getLogger('view-image')

/**
 * `provider` is needed for relative paths alone; an absolute path is read without a sandbox.
 */
interface ViewImageOptions {
  sessionId: string
  provider?: SandboxProvider
  /** Else the pictures follow in a message of the user. */
  toolResultImages: boolean
}

export interface ViewImageTools extends ToolGroup {
  /** For each request of the reply: only the latest pictures travel with it. */
  injectImagesIntoStepMessages(messages: ModelMessage[]): ModelMessage[]
}

/** One call that brought a picture. */
export interface View {
  /**
   * Not unique: a service may repeat an id, so `matchViews` also goes by order.
   */
  toolCallId: string
  /**
   * Serves twice: as the output of the call, and as the JSON that replaces the picture once it is
   * too old.
   */
  result: { file_path: string; image_storage_key: string; media_type: string }
  /** Dropped as soon as later pictures have taken its place. */
  image?: ViewedImage
}

/**
 * The closure's `views` list ties the three steps together. `execute` adds to it, `toModelOutput`
 * looks a picture up in it, and `injectImagesIntoStepMessages` clears the older ones. Tool sets
 * don't share it, so a result made by another set finds no picture here.
 */
export function buildViewImageToolSet(options: ViewImageOptions): ViewImageTools {
  const views: View[] = []
  return {
    description: describe(options.toolResultImages),
    tools: {
      [VIEW_IMAGE_TOOL_NAME]: {
        description:
          'View an image file to really see its contents: screenshots, charts, photos, generated images. Relative paths are resolved in the session sandbox; absolute paths read the user file system, read-only. Supported formats: png, jpg, webp, gif, bmp, svg. Large images are downscaled automatically.',
        inputSchema: toolInput<{ file_path: string }>(
          { file_path: { type: 'string', description: 'Path of the image file to view' } },
          ['file_path'],
        ),
        async execute({ file_path }: { file_path: string }, { toolCallId }: ToolCallContext) {
          try {
            const image = await readImage(file_path, options)
            const storageKey = StorageKeyGenerator.picture(`view-image:${options.sessionId}`)
            // Stored before the view is recorded. If storing fails, the error leaves `execute` and
            // no view points to a missing blob.
            await storage.setBlob(storageKey, `data:${image.mediaType};base64,${image.base64Data}`)
            const result = { file_path, image_storage_key: storageKey, media_type: image.mediaType }
            views.push({ toolCallId, result, image })
            return result
          } catch (error) {
            // A refusal becomes an ordinary output with `error`, which `toModelOutput` turns into
            // "Error: ..." for the model. Anything else is thrown on.
            if (error instanceof Refusal) return { error: error.message }
            throw error
          }
        },
        toModelOutput({ output }: { output: unknown }): ToolResultPart['output'] {
          const record = asRecord(output)
          const error = stringField(record, 'error')
          if (error !== undefined) return { type: 'text', value: `Error: ${error}` }
          const storageKey = stringField(record, 'image_storage_key')
          // Looked up by storage key and not by call id, since ids can repeat. An output without a
          // key matches no view, because every recorded result has one.
          const view = views.find(({ result }) => result.image_storage_key === storageKey)
          if (view?.image && options.toolResultImages) return buildViewImageToolResultContent(view.image)
          const path = stringField(record, 'file_path') ?? ''
          // The notice is given while the picture is still held, as `placeViewedImages` will then
          // put it in the message that follows. For a dropped or unknown view it would promise
          // something that doesn't come.
          const value = view?.image
            ? viewImageAttachmentNotice(path)
            : `Viewed image: ${path} (image data is no longer available)`
          return { type: 'text', value }
        },
      },
    },
    injectImagesIntoStepMessages: messages => placeViewedImages(messages, views, options.toolResultImages),
  }
}

/** Told to the model, which then tries something else. */
class Refusal extends Error {}

/** As the model gets it, never larger than it looks at. */
async function readImage(filePath: string, options: ViewImageOptions): Promise<ViewedImage> {
  const path = await resolveToolPath(filePath)
  const bytes = await readBytes(path, options)
  // The content counts before the name. Plain text called `text.png` still passes here by its
  // extension and is refused by `checkSize`; called `text.txt`, it fails both and is refused here.
  const type = mediaTypeFromMagicBytes(bytes) ?? mediaTypeFromExtension(path)
  if (!type) {
    throw new Refusal('Unsupported or unrecognized image format. Supported: png, jpg, webp, gif, bmp, svg.')
  }
  // An SVG has no pixel size to check in this way; `drawSvg` limits its output instead.
  if (type !== 'image/svg+xml') checkSize(bytes, type)
  // Splits at both kinds of slash, so Windows paths work too. A path that ends in a slash leaves
  // an empty name, hence the fallback.
  const name = path.split(/[/\\]/).at(-1) || 'image'
  try {
    const file = type === 'image/svg+xml' ? await drawSvg(bytes, name) : new File([bytes as BlobPart], name, { type })
    const dataUrl = await getImageBase64AndResize(file, { outputType: 'image/webp', quality: 0.85 })
    // The media type is read from the data URL that came back, not assumed to be the one asked
    // for. If the URL has another form, both values are undefined and the next line throws.
    const [, mediaType, base64Data] = /^data:([^;]+);base64,(.*)$/s.exec(dataUrl) ?? []
    if (!mediaType || base64Data === undefined) throw new Error('The picture has no data')
    return { filePath, mediaType, base64Data }
  } catch (error) {
    // Every failure in the block ends here, including the missing data above. The log keeps the
    // cause, while the model gets one general sentence.
    log.warn(`"${name}" can't be shown to the model:`, error)
    throw new Refusal('Failed to decode image. The file may be corrupted or not a valid image.')
  }
}

/** Before anything is decoded: a small file can hold a picture that fills the memory. */
function checkSize(bytes: Uint8Array, type: string): void {
  // Bounds that can't be read lead to a refusal too, so an unknown size doesn't reach the decoder.
  const bounds = readRasterImageBounds(bytes, type)
  if (!bounds) throw new Refusal('Failed to inspect image dimensions safely. The file may be corrupted.')
  const { maxWidth, maxHeight, maxPixels } = bounds
  // Either limit is enough alone. A picture of 20000x100 has just 2,000,000 pixels but a very long
  // side, which a pixel count by itself would miss.
  const isTooLarge =
    Math.max(maxWidth, maxHeight) > VIEW_IMAGE_MAX_SOURCE_DIMENSION || maxPixels > VIEW_IMAGE_MAX_SOURCE_PIXELS
  if (isTooLarge)
    throw new Refusal(`Image dimensions are too large (${maxWidth}x${maxHeight}, up to ${maxPixels} pixels)`)
}

async function drawSvg(bytes: Uint8Array, name: string): Promise<File> {
  const drawing = `data:image/svg+xml;base64,${encodeBase64(bytes)}`
  // Drawn at no more than `LONGEST_SIDE`, so the size written in the SVG doesn't decide how much
  // memory the bitmap takes. The result then goes through the same resizing as other pictures.
  const png = await svgToPngBase64(drawing, { maxOutputDimension: LONGEST_SIDE, strictResourceIsolation: true })
  return new File([await (await fetch(png)).blob()], name, { type: 'image/png' })
}

async function readBytes(path: string, { provider, sessionId }: ViewImageOptions): Promise<Uint8Array> {
  // `findRoom` runs for relative paths alone, so an absolute path neither starts a sandbox nor
  // fails for want of one.
  const filePath = isAbsolutePath(path) ? path : `${await findRoom(provider, sessionId)}/${path}`
  const workingDirectories = provider?.getExtraWritableDirs()
  const read = await platform.fsReadImage({ filePath, sessionId, workingDirectories })
  // The reason given by the platform, such as `ENOENT`, is passed on to the model. The fallback
  // covers an empty text as well as a missing one.
  if (!read.success) throw new Refusal(read.error || 'Failed to read file')
  return read.bytes
}

async function findRoom(provider: SandboxProvider | undefined, sessionId: string): Promise<string> {
  if (!provider) throw new Refusal('Relative paths require an active session sandbox. Use an absolute path instead.')
  // The sandbox has to be started before its status is asked for, since the status supplies the
  // directory.
  const made = await provider.init(sessionId)
  if (!made.success) throw new Refusal(made.error || 'Sandbox is not available')
  // A failed status request is treated like one without a directory, so the model gets a refusal
  // and the call doesn't break off.
  const status = await provider.getStatus().catch(() => undefined)
  if (!status?.workingDirectory) throw new Refusal('Sandbox working directory is unavailable')
  // The caller adds its own slash: `/room/` becomes `/room`, and then `/room/chart.png`.
  return status.workingDirectory.replace(/[/\\]+$/, '')
}

/**
 * The last point is added only when pictures travel in a user message. Otherwise the model would
 * wait for a message that doesn't come.
 */
const describe = (toolResultImages: boolean) => `
## Viewing Images
- Use view_image to look at image files: screenshots, rendered charts, downloaded pictures, images that you generated or changed in the sandbox. You see the real image, not a description.
- Relative paths read from the session sandbox working directory. Absolute paths read the user's file system, read-only.
- After generating or editing an image in the sandbox, view it to check the result before you present it.
${toolResultImages ? '' : '- The viewed image arrives in a user message immediately after the tool result. It is real image input, not text.\n'}`
