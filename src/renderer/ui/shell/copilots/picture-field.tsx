/*
 * Lays out a labelled group with the current picture, a button to upload another and the error of
 * the last attempt. The caller passes the picture as children and the state from usePickedPicture,
 * so this component keeps none of its own. That state sets the button to loading and fills the
 * message.
 */
import { Button, Input } from '@mantine/core'
import { type ReactNode, useId } from 'react'
import { useTranslate } from '../../../locales/translate'
import { PictureButton } from '../../render/stored-images/picture-button'
import type { usePickedPicture } from '../../render/stored-images/use-picked-picture'

interface PictureFieldProps {
  label: string
  picked: ReturnType<typeof usePickedPicture>
  /** The picture that is chosen now. */
  children: ReactNode
}

/** Shows a picture, and has people pick another one. */
export function PictureField({ label, picked, children }: PictureFieldProps) {
  const t = useTranslate()
  // Gives each field its own prefix, so several on one page don't share the ids of label and
  // error. The button refers to the error only while there is one.
  const id = useId()
  const { error, isStoring } = picked
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset's legend would stand outside of the flow
    <div role="group" aria-labelledby={`${id}-label`} className="flex flex-col gap-1">
      <span id={`${id}-label`} className="font-medium">
        {label}
      </span>
      <div className="flex items-center gap-3">
        {children}
        <PictureButton picked={picked}>
          {props => (
            <Button {...props} aria-describedby={error && `${id}-error`} variant="default" loading={isStoring}>
              {t('Upload')}
            </Button>
          )}
        </PictureButton>
      </div>
      {error && (
        <Input.Error id={`${id}-error`} role="alert">
          {error}
        </Input.Error>
      )}
    </div>
  )
}
