/*
 * Draws one line to pick as a button, with a title, an optional text below it and a check mark
 * when it is chosen.
 */
import { IconCheck } from '@tabler/icons-react'
import type { ComponentProps, ReactNode } from 'react'

/**
 * The button's own title attribute is a string, so it is taken out to let title be a node.
 */
interface ChoiceProps extends Omit<ComponentProps<'button'>, 'title'> {
  title: ReactNode
  text?: ReactNode
  /** One of several that exclude each other. */
  isChosen?: boolean
  isDangerous?: boolean
}

/** A line of a list from which people choose. */
export function Choice({ title, text, isChosen, isDangerous = false, className = '', ...button }: ChoiceProps) {
  // A dangerous choice gets no title colour even when chosen, so it inherits the error colour of
  // the button.
  const titleColor = isChosen && !isDangerous ? 'text-tint-brand' : ''
  return (
    <button
      type="button"
      aria-pressed={isChosen}
      {...button}
      className={`work-mode-choice ${isDangerous ? 'text-tint-error' : ''} ${className}`}
    >
      <span className="min-w-0 flex-1">
        <span className={`block wrap-anywhere ${titleColor}`}>{title}</span>
        {text && <span className={`block text-xs ${isDangerous ? '' : 'text-tint-tertiary'}`}>{text}</span>}
      </span>
      {isChosen && <IconCheck size={16} className={`shrink-0 ${titleColor}`} aria-hidden />}
    </button>
  )
}
