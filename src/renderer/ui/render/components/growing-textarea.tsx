import { Textarea, type TextareaProps } from '@mantine/core'

interface GrowingTextareaProps extends Omit<TextareaProps, 'autosize' | 'minRows' | 'maxRows' | 'rows' | 'styles'> {
  minRows: number
  maxRows: number
}

/** As high as its text, within limits. The browser sizes it, so that a key costs little in a text of any length. */
export function GrowingTextarea({ minRows, maxRows, ...props }: GrowingTextareaProps) {
  const height = (rows: number) => `calc(${rows}lh + 1rem)`
  return (
    <Textarea
      {...props}
      styles={{ input: { fieldSizing: 'content', minHeight: height(minRows), maxHeight: height(maxRows) } }}
    />
  )
}
