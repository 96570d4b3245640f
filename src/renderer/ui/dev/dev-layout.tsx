import { Button } from '@mantine/core'
import { IconArrowLeft } from '@tabler/icons-react'
import { Outlet, useLocation } from '@tanstack/react-router'
import { navigate } from '../../platform/ui-state/navigation'
import { Page } from '../render/frame/page'

/** What the developers' pages share. They speak English to everybody, whatever the language of the interface is. */
export function DevLayout() {
  const isStart = useLocation({ select: ({ pathname }) => /^\/dev\/?$/.test(pathname) })
  const back = !isStart && (
    <Button
      variant="subtle"
      size="compact-sm"
      leftSection={<IconArrowLeft size={16} className="rtl:-scale-x-100" />}
      onClick={() => navigate('/dev')}
    >
      Dev Tools
    </Button>
  )
  return (
    <Page title={back}>
      <div lang="en" dir="ltr" className="mx-auto flex max-w-[1200px] flex-col gap-6 p-6 max-sm:p-4">
        <Outlet />
      </div>
    </Page>
  )
}
