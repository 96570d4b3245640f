import type { ReactElement } from 'react'
import { Trans } from 'react-i18next'
import { translationInstance } from './i18n'
import type { TagName, TextKey, TextValues, ValuesOf } from './text-keys'
import { useTranslate } from './translate'

type RichTextProps<Key extends TextKey> = {
  text: Key
  elements: Readonly<Record<TagName<Key>, ReactElement>>
} & (ValuesOf<Key> extends [] ? { values?: undefined } : { values: ValuesOf<Key>[0] })

/**
 * A text whose tagged words become the label of an element, wherever the language puts them:
 * `<RichText text="Read the <Link>terms</Link>" elements={{ Link: <Anchor href={terms} /> }} />`
 */
export function RichText<Key extends TextKey>({ text, elements, values }: RichTextProps<Key>) {
  return <AnyRichText text={text} elements={elements} values={values} />
}

interface AnyRichTextProps {
  text: string
  elements: Readonly<Record<string, ReactElement>>
  values?: TextValues
}

/** For texts that only the running program knows, such as those of the hosted service. */
export function AnyRichText({ text, elements, values }: AnyRichTextProps) {
  useTranslate() // draws again when the language changes
  return <Trans i18n={translationInstance} i18nKey={text} components={elements} values={values} />
}
