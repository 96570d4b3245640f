import type { ReactNode } from 'react'

const TONES = {
  brand: 'bg-wash-brand text-tint-brand',
  gray: 'bg-background-hover text-tint-secondary',
  success: 'bg-wash-success text-tint-success',
  warning: 'bg-wash-warning text-tint-warning',
  error: 'bg-wash-error text-tint-error',
  strong: 'bg-fill-brand text-on-brand',
  outline: 'border border-line-button text-tint-secondary',
} as const

export type Tone = keyof typeof TONES

interface MarkProps {
  tone?: Tone
  title?: string
  children: ReactNode
}

/** A word or a number that stands out. Pages of developers have thousands of them, which the kit's badges would hold up. */
export const Mark = ({ tone = 'brand', title, children }: MarkProps) => (
  <span
    title={title}
    className={`inline-block max-w-full truncate rounded-lg px-2 py-0.5 align-middle text-xs font-medium ${TONES[tone]}`}
  >
    {children}
  </span>
)
