/*
 * Draws a round button with an info icon, whose spoken name says what the help is about.
 */
import { IconInfoCircle } from '@tabler/icons-react'
import type { ComponentProps } from 'react'
import { useTranslate } from '../../../locales/translate'

/**
 * Other props are spread last and can replace the button's own; `className` is taken out before,
 * so it adds to the classes.
 */
interface TooltipInfoTriggerProps extends ComponentProps<'button'> {
  /** What the help is about. */
  label: string
}

/** The child of an `AppTooltip` that explains a setting. */
export function TooltipInfoTrigger({ label, className = '', ...props }: TooltipInfoTriggerProps) {
  const t = useTranslate()
  return (
    <button
      type="button"
      aria-label={t('Help for {{name}}', { name: label })}
      className={`-m-2 inline-flex cursor-pointer rounded-full p-2 text-tint-tertiary hover:text-tint-primary ${className}`}
      {...props}
    >
      <IconInfoCircle size={20} aria-hidden />
    </button>
  )
}
