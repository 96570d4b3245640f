/*
 * Multiplies an icon's size by the scale of the Mantine theme: 16 at a scale of 1.5 is drawn at
 * 24, and a scale of 1 leaves it as it is.
 */
import { useMantineTheme } from '@mantine/core'
import type { IconProps } from '@tabler/icons-react'
import type { ComponentType } from 'react'

interface ScalableIconProps extends Omit<IconProps, 'size' | 'ref'> {
  icon: ComponentType<IconProps>
  size?: number
}

/** An icon that grows with the interface. */
export function ScalableIcon({ icon: Icon, size = 16, ...props }: ScalableIconProps) {
  const { scale = 1 } = useMantineTheme()
  return <Icon size={size * scale} {...props} />
}
