import type { ReactNode } from 'react'

/** One field of a call's details. */
export function Labelled({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="flex flex-col gap-1">
      <p className="text-xs font-semibold text-tint-tertiary">{label}</p>
      {children}
    </div>
  )
}

interface PayloadBlockProps {
  children: ReactNode
  className?: string
}

/** A text as a tool reads or writes it, which scrolls when it is long. */
export function PayloadBlock({ children, className = 'max-h-80' }: PayloadBlockProps) {
  return (
    <pre
      // biome-ignore lint/a11y/noNoninteractiveTabindex: long texts are scrolled with the keyboard, too
      tabIndex={0}
      className={`overflow-y-auto rounded-sm border border-line bg-background-primary px-2.5 py-2 text-xs leading-relaxed whitespace-pre-wrap wrap-anywhere select-text [font-variant-ligatures:none] ${className}`}
    >
      {children}
    </pre>
  )
}
