/*
 * Draws the buttons that minimize, maximize and close the window, each handing its click to the
 * platform.
 */
import { ActionIcon } from '@mantine/core'
import { IconMinus, IconSquare, IconX } from '@tabler/icons-react'
import { useTranslate } from '../../../locales/translate'
import { platform } from '../../../platform/desktop/platform'

export function WindowControls() {
  const t = useTranslate()
  // Asks for the window's state at each click instead of remembering it, since the window can also
  // be maximized or restored by other means.
  const toggleMaximized = async () => ((await platform.isMaximized()) ? platform.unmaximize() : platform.maximize())
  return (
    <div data-controls className="flex">
      <ActionIcon aria-label={t('Minimize')} onClick={() => platform.minimize()}>
        <IconMinus size={16} />
      </ActionIcon>
      <ActionIcon aria-label={t('Maximize')} onClick={toggleMaximized}>
        <IconSquare size={13} />
      </ActionIcon>
      <ActionIcon aria-label={t('Close')} onClick={() => platform.closeWindow()}>
        <IconX size={16} />
      </ActionIcon>
    </div>
  )
}
