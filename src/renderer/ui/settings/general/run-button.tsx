import { Button, type ButtonProps, Loader } from '@mantine/core'
import type { ComponentPropsWithRef } from 'react'

interface RunButtonProps extends ButtonProps, Omit<ComponentPropsWithRef<'button'>, keyof ButtonProps> {
  isRunning: boolean
}

/** Says what it does also while it does it. Until then it keeps the focus, and does nothing when it is pressed again. */
export function RunButton({ isRunning, onClick, ...button }: RunButtonProps) {
  return (
    <Button
      {...button}
      variant="default"
      // In some languages what it says takes two lines of a narrow window.
      className="h-auto min-h-8 max-w-full py-1.5 leading-tight"
      classNames={{ label: 'whitespace-normal [text-box-trim:none]' }}
      leftSection={isRunning && <Loader size={14} />}
      aria-busy={isRunning}
      aria-disabled={isRunning || undefined}
      data-disabled={isRunning || undefined}
      onClick={isRunning ? undefined : onClick}
    />
  )
}
