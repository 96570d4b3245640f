import { Button, Notification } from '@mantine/core'
import { Link, Outlet } from '@tanstack/react-router'
import { useTranslate } from '../../../locales/translate'
import { rendererApplication } from '../../../platform/application'
import { useUIStore } from '../../../platform/ui-state/ui-store'
import { WindowControls } from './window-controls'

export function Root() {
  return (
    <div className="flex h-full flex-col">
      <header data-titlebar className="flex items-center justify-end bg-background-frame p-1">
        <WindowControls />
      </header>
      <div className="flex min-h-0 flex-1">
        <PlainSidebar />
        <main className="min-w-0 flex-1 overflow-auto">
          <Outlet />
        </main>
      </div>
      <Toasts />
    </div>
  )
}

/** Stands in until the sidebar is there. */
function PlainSidebar() {
  const t = useTranslate()
  const { sessions, sessionHooks } = rendererApplication
  const { sessionMetaList: chats } = sessionHooks.useSessionList()
  const addChat = () => sessions.createSession({ name: `${t('New Chat')} ${chats.length + 1}`, messages: [] })
  return (
    <nav className="flex w-48 flex-col gap-2 overflow-auto bg-background-frame p-2">
      <Button onClick={addChat}>{t('New Chat')}</Button>
      <Link to="/settings/general">{t('Settings')}</Link>
      <ul>
        {chats.map(({ id, name }) => (
          <li key={id}>
            <Link to={`/session/${id}`}>{name}</Link>
          </li>
        ))}
      </ul>
    </nav>
  )
}

function Toasts() {
  const toasts = useUIStore(ui => ui.toasts)
  const remove = useUIStore(ui => ui.removeToast)
  return (
    <div className="fixed end-4 top-16 flex w-80 flex-col gap-2">
      {toasts.map(({ id, content }) => (
        <Notification key={id} onClose={() => remove(id)}>
          {content}
        </Notification>
      ))}
    </div>
  )
}
