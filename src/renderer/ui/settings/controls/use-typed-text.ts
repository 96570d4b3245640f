import { type ChangeEvent, type FocusEvent, type KeyboardEvent, useState } from 'react'

/** For a field whose text counts when people leave it. While nobody writes there it shows the value. */
export function useTypedText(shown: string, take: (typed: string) => void) {
  const [typed, setTyped] = useState<string>()
  return {
    isTyping: typed !== undefined,
    field: {
      value: typed ?? shown,
      onChange: (event: ChangeEvent<HTMLInputElement>) => setTyped(event.currentTarget.value),
      onFocus: (event: FocusEvent<HTMLInputElement>) => event.currentTarget.select(),
      onBlur() {
        if (typed !== undefined) take(typed.trim())
        setTyped(undefined)
      },
      onKeyDown(event: KeyboardEvent<HTMLInputElement>) {
        if (event.key === 'Enter' && !event.nativeEvent.isComposing) event.currentTarget.blur()
      },
    },
  }
}

/** The number that a text begins with: "0,7" where people write it so. Undefined when there is none. */
export function readDecimal(text: string): number | undefined {
  return finite(Number.parseFloat(text.replace(',', '.')))
}

/** "16,000", "16.000" and "16 000" are the same. */
export function readWhole(text: string): number | undefined {
  return finite(Number.parseInt(text.replace(/(?<=\d)[,.\s](?=\d{3}(?!\d))/g, ''), 10))
}

const finite = (value: number) => (Number.isFinite(value) ? value : undefined)
