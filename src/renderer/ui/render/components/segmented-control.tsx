/*
 * Gives the kit's control the look of the app. Callers can override the defaults, but not
 * `classNames`, which comes after their props.
 */
import { SegmentedControl as KitSegmentedControl, type SegmentedControlProps } from '@mantine/core'

const classNames = {
  root: 'p-0',
  indicator: 'rounded-none',
  label: 'data-active:text-on-brand',
}

export function SegmentedControl(props: SegmentedControlProps) {
  return (
    <KitSegmentedControl
      fullWidth
      transitionDuration={200}
      transitionTimingFunction="ease"
      color="parlane-brand"
      {...props}
      classNames={classNames}
    />
  )
}
