/*
 * Offers two ways to choose files, images or any file, and passes the chosen ones on through one
 * callback. Each menu item only clicks a hidden file input, which opens the system's dialog. The
 * inputs stand beside the menu, not in its dropdown, so they are still mounted when the menu has
 * closed and the dialog returns its files. The accept lists only guide that dialog; size and type
 * are checked in addDraftFiles.
 */
import { ActionIcon, Menu } from '@mantine/core'
import { IconFile, IconPhoto, IconPlus } from '@tabler/icons-react'
import { type ChangeEvent, useRef } from 'react'
import { getFileAcceptString } from '../../../../../shared/files/file-kinds'
import { useTranslate } from '../../../../locales/translate'
import { useHoverMenu } from '../../../render/components/use-hover-menu'
import { useIsSmallScreen } from '../../../render/theme/screen-size'
import { TestId } from '../../../test-ids'
import type { FileIntake } from './add-draft-files'

interface AttachMenuProps extends FileIntake {
  onFiles: (files: File[]) => void
}

/** Opened by a click, on larger screens also by a pointer that rests on it. */
export function AttachMenu({ onFiles, agentMode }: AttachMenuProps) {
  const t = useTranslate()
  const isSmall = useIsSmallScreen()
  const { menu, target } = useHoverMenu()
  const imageInput = useRef<HTMLInputElement>(null)
  const fileInput = useRef<HTMLInputElement>(null)
  // Shared by both inputs, so it reads from the one that the event belongs to.
  const takeFiles = ({ currentTarget }: ChangeEvent<HTMLInputElement>) => {
    // Copied into an array before the input is cleared on the next line, since clearing it also
    // takes away its files.
    onFiles([...(currentTarget.files ?? [])])
    currentTarget.value = '' // The same file can be chosen again.
  }
  // For an agent the second input has no accept list, so the dialog offers files of every type.
  return (
    <>
      <input
        ref={imageInput}
        type="file"
        accept="image/png, image/jpeg"
        multiple
        hidden
        data-testid={TestId.chat.attachmentImageInput}
        onChange={takeFiles}
      />
      <input
        ref={fileInput}
        type="file"
        accept={agentMode ? undefined : getFileAcceptString()}
        multiple
        hidden
        data-testid={TestId.chat.attachmentFileInput}
        onChange={takeFiles}
      />
      <Menu {...menu} position="top-start">
        <Menu.Target>
          <ActionIcon
            size={32}
            radius="xl"
            aria-label={t('Attach')}
            data-testid={TestId.chat.attachmentMenuTrigger}
            {...target}
          >
            <IconPlus size={isSmall ? 22 : 18} />
          </ActionIcon>
        </Menu.Target>
        <Menu.Dropdown>
          <Menu.Item
            leftSection={<IconPhoto size={16} />}
            data-testid={TestId.chat.attachmentSelectImage}
            onClick={() => imageInput.current?.click()}
          >
            {t('Attach Image')}
          </Menu.Item>
          <Menu.Item
            leftSection={<IconFile size={16} />}
            data-testid={TestId.chat.attachmentSelectFile}
            onClick={() => fileInput.current?.click()}
          >
            {t('Select File')}
          </Menu.Item>
        </Menu.Dropdown>
      </Menu>
    </>
  )
}
