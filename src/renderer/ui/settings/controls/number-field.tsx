import { TextInput, type TextInputProps } from '@mantine/core'

interface NumberFieldProps extends Omit<TextInputProps, 'w' | 'miw' | 'className' | 'wrapperProps'> {
  /** What stands in it in place of a number: the field has room for it in every language, and keeps its width. */
  words: string
  /** At least, in pixels. */
  width: number
}

export const NumberField = ({ words, width, ...field }: NumberFieldProps) => (
  <TextInput {...field} miw={width} className={AS_WIDE_AS_ITS_WORDS} wrapperProps={{ 'data-words': words }} />
)

const AS_WIDE_AS_ITS_WORDS =
  'w-min shrink-0 after:invisible after:block after:h-0 after:px-3.5 after:whitespace-nowrap after:content-[attr(data-words)]'
