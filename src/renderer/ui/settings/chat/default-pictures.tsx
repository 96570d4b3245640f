/*
 * Offers a row for each of three pictures: the user's avatar, the assistant's default avatar and
 * the background of chats. The exported components choose the setting, the words and the preview,
 * and PictureSettingRow does the rest. It hands usePickedPicture a tag and a function that writes
 * a storage key to the settings, so the settings hold a key and not the image. Removing a picture
 * writes an empty key through the same function.
 */
import { Button, Input } from '@mantine/core'
import { type ReactNode, useId } from 'react'
import { useTranslate } from '../../../locales/translate'
import { rendererApplication } from '../../../platform/application'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import { Avatar } from '../../render/avatar/avatar'
import { ImageInStorage } from '../../render/stored-images/image-in-storage'
import { PictureButton } from '../../render/stored-images/picture-button'
import { usePickedPicture } from '../../render/stored-images/use-picked-picture'

/**
 * The settings that a row may read and write. They all hold a storage key as text, which is why
 * one function can store any of them.
 */
type PictureSetting = 'userAvatarKey' | 'defaultAssistantAvatarKey' | 'backgroundImageKey'

export function UserPicture() {
  const t = useTranslate()
  return (
    <PictureSettingRow setting="userAvatarKey" tag="user-avatar" label={t('User Avatar')} removeText={t('Delete')}>
      {/* biome-ignore lint/a11y/useValidAriaRole: whose picture it is */}
      <Avatar role="user" className="size-14 [&>svg]:size-7" />
    </PictureSettingRow>
  )
}

export function DefaultAssistantPicture() {
  const t = useTranslate()
  return (
    <PictureSettingRow
      setting="defaultAssistantAvatarKey"
      tag="default-assistant-avatar"
      label={t('Default Assistant Avatar')}
      removeText={t('Delete')}
    >
      {/* biome-ignore lint/a11y/useValidAriaRole: whose picture it is */}
      <Avatar role="assistant" className="size-14 [&>svg]:size-7" />
    </PictureSettingRow>
  )
}

export function BackgroundPicture() {
  const t = useTranslate()
  // Without a key, or with the empty one that removal leaves, no frame is drawn and the row shows
  // just its label and buttons.
  const key = useSettingsStore(settings => settings.backgroundImageKey)
  return (
    <PictureSettingRow
      setting="backgroundImageKey"
      tag="background-image"
      label={t('Background Image')}
      removeText={t('Remove')}
    >
      {key && (
        <span className="flex h-22.5 w-40 items-center justify-center overflow-hidden rounded-md border border-line">
          <ImageInStorage storageKey={key} className="size-full object-cover" />
        </span>
      )}
    </PictureSettingRow>
  )
}

interface PictureSettingRowProps {
  setting: PictureSetting
  /** Begins the key under which the picture is kept. */
  tag: string
  /**
   * Already translated, as is removeText. It also names the group for screen readers through the
   * id of the paragraph.
   */
  label: string
  removeText: string
  /** How it looks now. */
  children: ReactNode
}

function PictureSettingRow({ setting, tag, label, removeText, children }: PictureSettingRowProps) {
  const t = useTranslate()
  const id = useId()
  // Turns a missing key and an empty one into the same false, so the button that removes
  // disappears once it has done its work.
  const isChosen = useSettingsStore(settings => Boolean(settings[setting]))
  // The name in brackets is computed, so the update carries just this row's setting and says
  // nothing about the other two.
  const store = (key: string) => rendererApplication.settings.updateSettings({ [setting]: key })
  const picked = usePickedPicture(tag, store)
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would draw a frame
    <div role="group" aria-labelledby={id} className="flex flex-col gap-2">
      <p id={id} className="font-medium">
        {label}
      </p>
      <div className="flex flex-wrap items-center gap-3">
        {children}
        <PictureButton picked={picked}>
          {button => (
            <Button {...button} variant="default" size="xs" loading={picked.isStoring}>
              {t('Upload Image')}
            </Button>
          )}
        </PictureButton>
        {isChosen && (
          <Button variant="subtle" color="parlane-error" size="xs" onClick={() => store('')}>
            {removeText}
          </Button>
        )}
      </div>
      {picked.error && <Input.Error role="alert">{picked.error}</Input.Error>}
    </div>
  )
}
