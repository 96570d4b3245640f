import { Button, FileButton, Input } from '@mantine/core'
import { type ReactNode, useId, useRef, useState } from 'react'
import { useTranslate } from '../../../locales/translate'
import { getLogger } from '../../../platform/logging/logger'
import { storage } from '../../../platform/storage/storage'
import { StorageKeyGenerator } from '../../../platform/storage/storage-keys'
import {
  handleImageInputAndSave,
  MAX_IMAGE_SIZE,
  PICKED_IMAGE_TYPES,
} from '../../render/stored-images/save-picked-image'

const log = getLogger('picture-field')

/** Stores the picture that people pick at once. The tag begins the key that it gets. */
export function usePickedPicture(tag: string, onPicked: (storageKey: string) => void) {
  const t = useTranslate()
  const [error, setError] = useState<string>()
  const [isStoring, setStoring] = useState(false)

  const pick = async (file: File) => {
    if (file.size > MAX_IMAGE_SIZE) {
      setError(t('Support jpg or png file smaller than 5MB'))
      return
    }
    setError(undefined)
    setStoring(true)
    try {
      await handleImageInputAndSave(file, StorageKeyGenerator.picture(tag), onPicked, (key, picture) =>
        storage.setBlob(key, picture),
      )
    } catch (failure) {
      log.error('A picture could not be stored:', failure)
      setError(t('Your changes could not be saved.'))
    } finally {
      setStoring(false)
    }
  }
  return { pick, error, isStoring }
}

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
