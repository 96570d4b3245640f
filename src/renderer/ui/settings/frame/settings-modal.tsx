import { ActionIcon, Kbd, Modal } from '@mantine/core'
import { IconX } from '@tabler/icons-react'
import { RouterProvider, useLocation, useRouter } from '@tanstack/react-router'
import { useEffect } from 'react'
import { useTranslate } from '../../../locales/translate'
import { useNeedRoomForWinControls } from '../../../platform/ui-state/window-state'
import { useIsTopDialog } from '../../render/components/open-dialogs'
import { closeSettings } from '../../shell/routes/open-settings'
import { getSettingsSearchParam } from '../../shell/routes/search'
import { TestId } from '../../test-ids'
import { forgetErrand, modalRouter, settingsModalHistory, showInSettingsModal } from './modal-router'
import { completeSettingsPath } from './settings-path'

/** The settings over the page that is open. The address says whether they are there, so Back closes them too. */
export function SettingsModal() {
  const router = useRouter()
  const asked = useLocation({ select: ({ search }) => getSettingsSearchParam(search) })
  const opened = asked !== undefined

  useEffect(() => {
    if (asked === undefined) return forgetErrand()
    const path = completeSettingsPath(asked)
    // Who opened the dialog may have led it there already, with a query that the address does not carry.
    if (settingsModalHistory.location.pathname !== path) showInSettingsModal(path)
  }, [asked])

  const close = () => closeSettings(router)
  return (
    <Modal
      opened={opened}
      onClose={close}
      closeOnEscape={useIsTopDialog(opened)}
      fullScreen
      withCloseButton={false}
      padding={0}
      transitionProps={{ transition: 'fade-up', duration: 180 }}
      classNames={{ content: 'flex flex-col', body: 'flex min-h-0 flex-1 flex-col' }}
    >
      <TitleBar onClose={close} />
      <div className="mx-auto min-h-0 w-full max-w-[1200px] flex-1">
        <RouterProvider router={modalRouter} />
      </div>
    </Modal>
  )
}

function TitleBar({ onClose }: { onClose: () => void }) {
  const t = useTranslate()
  const { needRoomForMacWindowControls } = useNeedRoomForWinControls()
  return (
    <div
      data-titlebar
      className={`flex h-12 shrink-0 items-center border-b border-line ps-4 pe-2 ${needRoomForMacWindowControls ? 'ps-21' : ''}`}
    >
      <Modal.Title className="flex-1">{t('Settings')}</Modal.Title>
      <div data-controls className="flex items-center gap-2">
        <Kbd aria-hidden className="max-sm:hidden">
          ESC
        </Kbd>
        <ActionIcon aria-label={t('Close')} data-testid={TestId.settings.close} onClick={onClose}>
          <IconX size={18} />
        </ActionIcon>
      </div>
    </div>
  )
}
