import { ActionIcon, Kbd, Modal } from '@mantine/core'
import { IconX } from '@tabler/icons-react'
import { RouterProvider, useLocation, useRouter, useRouterState } from '@tanstack/react-router'
import { useEffect, useState } from 'react'
import { useTranslate } from '../../../locales/translate'
import { useNeedRoomForWinControls } from '../../../platform/ui-state/window-state'
import { useIsTopDialog } from '../../render/components/open-dialogs'
import { useOpeningCount } from '../../render/components/use-opening-count'
import { useIsSmallScreen } from '../../render/theme/screen-size'
import { TestId } from '../../test-ids'
import { forgetErrand, modalRouter, settingsModalHistory, showInSettingsModal } from './modal-router'
import { closeSettings } from './open-settings'
import { getSettingsSearchParam } from './search'
import { BackButton } from './settings-page'
import { completeSettingsPath, getSectionKey } from './settings-path'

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

  // Made anew for each opening: it then lies above the dialog that people come from.
  return <SettingsDialog key={useOpeningCount(opened)} opened={opened} onClose={() => closeSettings(router)} />
}

function SettingsDialog({ opened, onClose: close }: { opened: boolean; onClose: () => void }) {
  // The kit moves in only what was there before it opened.
  const [isThere, setThere] = useState(false)
  useEffect(() => setThere(true), [])
  return (
    <Modal
      opened={opened && isThere}
      onClose={close}
      closeOnEscape={useIsTopDialog(opened)}
      fullScreen
      withCloseButton={false}
      padding={0}
      transitionProps={{ transition: 'fade-up', duration: 180 }}
      attributes={{ content: { inert: !opened, 'data-settings': true } }}
      classNames={{ content: 'flex flex-col overflow-hidden', body: 'flex min-h-0 flex-1 flex-col' }}
    >
      <TitleBar onClose={close} />
      {/* Has the focus at first, so that the next Tab leads to the list of sections, or hands it to a field that waits. */}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: this only passes the focus on */}
      <div
        data-autofocus
        tabIndex={-1}
        className="[--settings-side:max(0px,(100vw-1200px)/2)] min-h-0 flex-1 ps-(--settings-side) outline-none"
        onFocus={({ target, currentTarget }) => {
          if (target === currentTarget) currentTarget.querySelector<HTMLElement>('[data-autofocus]')?.focus()
        }}
      >
        <SettingsPages />
      </div>
    </Modal>
  )
}

function SettingsPages() {
  // A router that has shown something before does not notice by itself that it was led elsewhere while it was away.
  useEffect(() => void modalRouter.load(), [])
  return <RouterProvider router={modalRouter} />
}

function TitleBar({ onClose }: { onClose: () => void }) {
  const t = useTranslate()
  const { needRoomForMacWindowControls } = useNeedRoomForWinControls()
  const section = useRouterState({ router: modalRouter, select: ({ location }) => getSectionKey(location.pathname) })
  const isAlone = useIsSmallScreen() && section !== undefined
  return (
    <div
      data-titlebar
      className={`flex h-12 shrink-0 items-center gap-2 border-b border-line pe-2 ${needRoomForMacWindowControls ? 'ps-21' : 'ps-4 max-sm:ps-2'}`}
    >
      {isAlone && <BackButton onClick={() => modalRouter.navigate({ to: '/settings' })} />}
      <Modal.Title className="min-w-0 flex-1 truncate max-sm:first:ps-2">{t('Settings')}</Modal.Title>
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
