import { ActionIcon } from '@mantine/core'
import { IconChevronLeft } from '@tabler/icons-react'
import { useCanGoBack, useRouter } from '@tanstack/react-router'
import { useTranslate } from '../../../locales/translate'
import { Page } from '../../render/frame/page'
import { useIsSmallScreen } from '../../render/theme/screen-size'
import { SettingsRoot } from './settings-root'

/** The settings as a page like any other, for small screens. */
export function SettingsPage() {
  const t = useTranslate()
  const { history } = useRouter()
  const canGoBack = useCanGoBack()
  const isSmall = useIsSmallScreen()
  return (
    <Page title={t('Settings')} left={isSmall && canGoBack ? <BackButton onClick={() => history.back()} /> : undefined}>
      <SettingsRoot />
    </Page>
  )
}

export function BackButton({ onClick }: { onClick: () => void }) {
  const t = useTranslate()
  return (
    <ActionIcon aria-label={t('Back')} onClick={onClick}>
      <IconChevronLeft size={22} className="rtl:-scale-x-100" />
    </ActionIcon>
  )
}
