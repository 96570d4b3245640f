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
      className="max-w-full"
      leftSection={isRunning && <Loader size={14} />}
      aria-busy={isRunning}
      aria-disabled={isRunning || undefined}
      data-disabled={isRunning || undefined}
      onClick={isRunning ? undefined : onClick}
    />
  )
}
