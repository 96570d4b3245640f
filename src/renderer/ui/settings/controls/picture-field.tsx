import { ActionIcon, Button, Input } from '@mantine/core'
import { IconTrash } from '@tabler/icons-react'
import { type ReactNode, useId } from 'react'
import { useTranslate } from '../../../locales/translate'
import { PictureButton } from '../../render/stored-images/picture-button'
import type { usePickedPicture } from '../../render/stored-images/use-picked-picture'
import { SettingLabel } from './setting-label'

interface PictureFieldProps {
  label: string
  /** Opens beside the label. */
  help?: string
  picked: ReturnType<typeof usePickedPicture>
  /** The picture that is chosen now. */
  children: ReactNode
  /** Offered while there is one that people chose. */
  onRemove?: () => void
}

/** Shows a picture, and has people pick another one. */
export function PictureField({ label, help, picked, children, onRemove }: PictureFieldProps) {
  const t = useTranslate()
  const id = useId()
  const { error, isStoring } = picked
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset's legend would stand outside of the flow
    <div role="group" aria-labelledby={`${id}-label`} className="flex flex-col gap-1">
      <span id={`${id}-label`}>
        <SettingLabel label={label} help={help} />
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
        {onRemove && (
          <ActionIcon aria-label={t('Remove')} disabled={isStoring} onClick={onRemove}>
            <IconTrash size={18} />
          </ActionIcon>
        )}
      </div>
      {error && (
        <Input.Error id={`${id}-error`} role="alert">
          {error}
        </Input.Error>
      )}
    </div>
  )
}
