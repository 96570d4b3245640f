/*
 * Shows the picture that a call returned, with its path above it. The picture is found by its
 * storage key, so the path serves only for reading.
 */
import type { MessageToolCallPart } from '../../../../../shared/session/message'
import type { ToolResultImageReference } from '../../../../../shared/session/tool-result-image'
import { PictureRow } from '../attachments/message-picture'
import { getFirstStringValue } from './payload'

/** The picture that a model has looked at. */
export function ViewImageDetails({ part, image }: { part: MessageToolCallPart; image: ToolResultImageReference }) {
  // The path that the model asked for goes first; the one kept with the image fills in.
  const path = getFirstStringValue(part.args, ['file_path']) ?? image.filePath
  return (
    <>
      {path && (
        <p dir="ltr" className="text-start text-xs wrap-anywhere text-tint-tertiary select-text">
          {path}
        </p>
      )}
      <PictureRow parts={[{ type: 'image', storageKey: image.storageKey }]} compact={false} />
    </>
  )
}
