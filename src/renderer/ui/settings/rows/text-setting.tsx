/*
 * A text field that hands on what was written only if the row accepts it. A refused text is kept
 * in state and shown in place of the stored value, until a text that is right takes its place.
 */
import { TextInput } from '@mantine/core'
import { useState } from 'react'
import type { TextControl } from '../../../core/settings/setting-row'
import { useTranslate } from '../../../locales/translate'
import { useTypedText } from '../controls/use-typed-text'

interface TextSettingProps extends TextControl {
  label: string
  value: string
  onChange: (value: string) => void
}

/** Stores what people write once they leave the field. What can't be right stays there to be mended. */
export function TextSetting({ label, value, placeholder, accepts, onChange }: TextSettingProps) {
  const t = useTranslate()
  // Undefined means that nothing is refused. An empty text can be refused too, so the error below
  // compares with undefined and doesn't test for truth.
  const [refused, setRefused] = useState<string>()
  const { isTyping, field } = useTypedText(refused ?? value, text => {
    // A row without accepts takes any text.
    const isRight = accepts?.(text) ?? true
    setRefused(isRight ? undefined : text)
    // Leaving the field unchanged writes nothing. Going back to the stored text after a refusal
    // clears the error, also without a write.
    if (isRight && text !== value) onChange(text)
  })
  return (
    <TextInput
      {...field}
      label={label}
      placeholder={placeholder}
      error={refused !== undefined && !isTyping && t('Enter an address like {{example}}.', { example: placeholder })}
      dir="ltr"
      spellCheck={false}
      autoComplete="off"
      className="max-w-lg"
    />
  )
}
