/*
 * Draws the assistant's picture as a button for picking another one, with a small remove button
 * beside it while the face has a picture key. Nothing is stored here: the picking state comes in
 * through `picked`, and removal goes out through `onRemove`. While a pick is being stored the
 * button is disabled and a loader lies over the picture.
 */
import { ActionIcon, Input, Loader, UnstyledButton } from '@mantine/core'
import { IconTrash } from '@tabler/icons-react'
import { useId } from 'react'
import { useTranslate } from '../../../locales/translate'
import { type AssistantFace, Avatar } from '../../render/avatar/avatar'
import { PictureButton } from '../../render/stored-images/picture-button'
import type { usePickedPicture } from '../../render/stored-images/use-picked-picture'

interface AssistantPictureProps {
  face: AssistantFace
  /**
   * The caller runs the hook and hands over its result, so that it can watch `isStoring` too: the
   * chat settings dialog holds back Save with it.
   */
  picked: ReturnType<typeof usePickedPicture>
  onRemove(): void
}

/** Shows how the assistant of a chat looks. A click has people pick another picture. */
export function AssistantPicture({ face, picked, onRemove }: AssistantPictureProps) {
  const t = useTranslate()
  // Ties the error text to the button. The button refers to it only while there is an error,
  // because the element with this id is not drawn otherwise.
  const errorId = useId()
  const { error, isStoring } = picked
  return (
    <div className="flex flex-col items-center gap-1">
      <div className="relative">
        <PictureButton picked={picked}>
          {props => (
            <UnstyledButton
              {...props}
              aria-label={t('Edit Avatars')}
              aria-describedby={error && errorId}
              disabled={isStoring}
              className="block rounded-full"
            >
              {/* biome-ignore lint/a11y/useValidAriaRole: whose picture it is */}
              <Avatar role="assistant" assistant={face} className="size-16 [&>svg]:size-8" />
              {isStoring && <Loader size={20} className="absolute inset-0 m-auto" />}
            </UnstyledButton>
          )}
        </PictureButton>
        {face.avatarKey && (
          <ActionIcon
            variant="default"
            radius="xl"
            size="sm"
            aria-label={t('Remove')}
            className="absolute -end-2 -bottom-1"
            onClick={onRemove}
          >
            <IconTrash size={14} />
          </ActionIcon>
        )}
      </div>
      {error && (
        <Input.Error id={errorId} role="alert">
          {error}
        </Input.Error>
      )}
    </div>
  )
}
