import type { ReactNode } from 'react'
import { Page } from '../../render/frame/page'

/** In place of a chat that can't be shown: says why, and offers ways on. */
export function EmptyPage({ title, children }: { title: string; children: ReactNode }) {
  return (
    <Page>
      <div className="grid h-full place-content-center justify-items-center gap-4 p-4 text-center">
        <h1 className="text-lg font-semibold">{title}</h1>
        {children}
      </div>
    </Page>
  )
}
