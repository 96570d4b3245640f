import type { ReactNode } from 'react'

/** A line across the chat that is interrupted by a few words. */
export function PillDivider({ children }: { children: ReactNode }) {
  return (
    <div className="flex items-center gap-3 py-3 before:h-px before:flex-1 before:bg-line after:h-px after:flex-1 after:bg-line">
      {children}
    </div>
  )
}

export const pillClass =
  'flex min-w-0 items-center gap-1.5 rounded-2xl border border-line px-3 py-1 text-xs text-tint-secondary'
