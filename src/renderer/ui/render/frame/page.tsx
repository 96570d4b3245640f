import type { ReactNode } from 'react'
import { SidebarToggle } from './sidebar-toggle'
import { WindowControls } from './window-controls'

interface PageProps {
  /** A text becomes the page's heading. */
  title?: ReactNode
  /** At the start of the title bar, in place of the button that brings back the sidebar. */
  left?: ReactNode
  /** At the end of the title bar, before the window's buttons. */
  right?: ReactNode
  children: ReactNode
}

/** A title bar, and below it the page itself, which scrolls. */
export function Page({ title, left, right, children }: PageProps) {
  return (
    <div className="flex h-full flex-col">
      <div
        data-titlebar
        className="page-title grid h-12 shrink-0 grid-cols-[auto_minmax(0,1fr)_auto] items-center gap-2 ps-4 pe-2 max-sm:border-b max-sm:border-line max-sm:ps-2"
      >
        <div>{left ?? <SidebarToggle />}</div>
        {typeof title === 'string' ? (
          <h1 className="truncate font-semibold max-sm:text-center">{title}</h1>
        ) : (
          <div>{title}</div>
        )}
        <div className="flex items-center justify-end gap-2">
          {right}
          <WindowControls />
        </div>
      </div>
      <div className="min-h-0 flex-1 overflow-y-auto wrap-anywhere">{children}</div>
    </div>
  )
}
