// How the pictures that a tool has looked at reach the model: inside the tool's result where the request format allows
// that, else in a user message right after it.
import type { ToolResultPart, UserModelMessage } from 'ai'
import type { ModelApiStyle } from '../../../shared/providers/provider-records'
import type { ToolName } from '../tools/tools'

export const VIEW_IMAGE_TOOL_NAME = 'view_image' satisfies ToolName
/** Pixels, in width and in height. */
export const VIEW_IMAGE_MAX_SOURCE_DIMENSION = 16_384
export const VIEW_IMAGE_MAX_SOURCE_PIXELS = 32 * 1024 * 1024

export interface ViewedImage {
  filePath: string
  base64Data: string
  mediaType: string
}

export function supportsToolResultImages(apiStyle: ModelApiStyle | undefined): boolean {
  return apiStyle === 'anthropic' || apiStyle === 'google' || apiStyle === 'openai-responses'
}

export function viewImageAttachmentNotice(filePath: string): string {
  return `Viewed image: ${filePath}. The image is attached in the user message directly after this tool result.`
}

export function viewImageUserMessageLabel(filePath: string): string {
  return `[Image from view_image tool: ${filePath}]`
}

export function buildViewImageToolResultContent({
  filePath,
  base64Data,
  mediaType,
}: ViewedImage): Extract<ToolResultPart['output'], { type: 'content' }> {
  return {
    type: 'content',
    value: [
      { type: 'text', text: `Viewed image: ${filePath}` },
      { type: 'image-data', data: base64Data, mediaType },
    ],
  }
}

export function buildViewImageUserMessage(images: readonly ViewedImage[]): UserModelMessage {
  return {
    role: 'user',
    content: images.flatMap(({ filePath, base64Data, mediaType }) => [
      { type: 'text' as const, text: viewImageUserMessageLabel(filePath) },
      { type: 'image' as const, image: base64Data, mediaType },
    ]),
  }
}
