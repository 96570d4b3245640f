import { Button, FileButton, Input } from '@mantine/core'
import { type ReactNode, useId, useRef } from 'react'
import { useTranslate } from '../../../locales/translate'
import { PICKED_IMAGE_TYPES } from '../../render/stored-images/save-picked-image'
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
  const id = useId()
  const forgetFile = useRef<() => void>(null)
  const { pick, error, isStoring } = picked
  const choose = (file: File | null) => {
    forgetFile.current?.() // The same one may be picked again.
    if (file) void pick(file)
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset's legend would stand outside of the flow
    <div role="group" aria-labelledby={`${id}-label`} className="flex flex-col gap-1">
      <span id={`${id}-label`} className="font-medium">
        {label}
      </span>
      <div className="flex items-center gap-3">
        {children}
        <FileButton accept={PICKED_IMAGE_TYPES} resetRef={forgetFile} onChange={choose}>
          {props => (
            <Button {...props} aria-describedby={error && `${id}-error`} variant="default" loading={isStoring}>
              {t('Upload')}
            </Button>
          )}
        </FileButton>
      </div>
      {error && (
        <Input.Error id={`${id}-error`} role="alert">
          {error}
        </Input.Error>
      )}
    </div>
  )
}
