import { Slider, type SliderProps } from '@mantine/core'
import { useState } from 'react'

/** Follows the pointer, but reports only where it was let go: for values that are stored or redraw a lot. */
export function LazySlider({ value, onChange, ...props }: Omit<SliderProps, 'defaultValue' | 'onChangeEnd'>) {
  const [dragged, setDragged] = useState<number>()
  return (
    <Slider
      {...props}
      value={dragged ?? value}
      onChange={setDragged}
      onChangeEnd={chosen => {
        setDragged(undefined)
        onChange?.(chosen)
      }}
    />
  )
}
