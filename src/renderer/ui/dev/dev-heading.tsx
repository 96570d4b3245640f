import type { ReactNode } from 'react'

interface DevHeadingProps {
  title: string
  icon?: ReactNode
  badge?: ReactNode
  description?: string
  /** At the end of the line. */
  children?: ReactNode
}

/** The top of a developers' page. */
export function DevHeading({ title, icon, badge, description, children }: DevHeadingProps) {
  return (
    <header className="flex flex-wrap items-start justify-between gap-4">
      <div className="flex min-w-0 flex-1 basis-60 flex-col gap-1">
        <div className="flex flex-wrap items-center gap-x-3 gap-y-1">
          {icon}
          <h1 className="text-xl font-bold">{title}</h1>
          {badge}
        </div>
        {description && <p className="text-pretty text-tint-tertiary">{description}</p>}
      </div>
      {children}
    </header>
  )
}
