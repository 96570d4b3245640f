import { Slider, type SliderProps } from '@mantine/core'
import { useState } from 'react'

/** Follows the pointer, but reports only where it was let go: for values that are stored or redraw a lot. */
export function LazySlider({ value, onChange, ...props }: Omit<SliderProps, 'defaultValue' | 'onChangeEnd'>) {
  const { slider } = useDraggedValue(value, onChange)
  return <Slider {...props} {...slider} />
}

/** The same for a slider that shares its value with a field beside it. */
export function useDraggedValue(value: number | undefined, onChange: ((value: number) => void) | undefined) {
  const [dragged, setDragged] = useState<number>()
  const onChangeEnd = (chosen: number) => {
    setDragged(undefined)
    onChange?.(chosen)
  }
  return { dragged, slider: { value: dragged ?? value, onChange: setDragged, onChangeEnd } }
}
