import { debounce } from 'es-toolkit'
import { type ComponentProps, useEffect, useEffectEvent, useState } from 'react'
import { beforeClosing } from '../../../platform/storage/closing'
import { GrowingTextarea } from '../../render/components/growing-textarea'

/** In milliseconds. */
const PAUSE = 500

interface PromptFieldProps extends Omit<ComponentProps<typeof GrowingTextarea>, 'value' | 'onChange' | 'onBlur'> {
  value: string
  onStore: (text: string) => void
}

/**
 * A long text among the settings. All of them are written with each change, so it is stored when people pause, and when
 * they leave the field, the page or the program.
 */
export function PromptField({ value, onStore, ...field }: PromptFieldProps) {
  const [typed, setTyped] = useState<string>()
  const store = useEffectEvent(onStore)
  const [storeSoon] = useState(() => debounce((store: () => void) => store(), PAUSE))
  useEffect(() => {
    const stop = beforeClosing(() => storeSoon.flush())
    return () => {
      stop()
      storeSoon.flush()
    }
  }, [storeSoon])
  return (
    <GrowingTextarea
      {...field}
      value={typed ?? value}
      onChange={({ currentTarget }) => {
        const text = currentTarget.value
        setTyped(text)
        storeSoon(() => store(text))
      }}
      onBlur={() => {
        storeSoon.flush()
        setTyped(undefined)
      }}
    />
  )
}
