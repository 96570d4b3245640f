/**
 * The types of the interface's texts. Two catalogues hold every key: `en.json` those that have translations, and
 * `own-texts.json` those that still need them. A key is the English text itself, so a misspelt text, a forgotten value
 * and a forgotten element fail the type check.
 */
import type en from './en.json'
import type ownTexts from './own-texts.json'

export type TextKey = keyof typeof en | keyof typeof ownTexts

/** A text that needs no values: for labels kept in a table. */
export type PlainTextKey = { [Key in TextKey]: [ValueName<Key>] extends [never] ? Key : never }[TextKey]

export type TextValues<Names extends string = string> = Readonly<Record<Names, string | number>>

/** The values that a call must pass; for a text chosen at run time out of the whole catalogue, any. */
export type ValuesOf<Key extends TextKey> = TextKey extends Key
  ? [values?: TextValues]
  : [ValueName<Key>] extends [never]
    ? []
    : [values: TextValues<ValueName<Key>>]

export type ValueName<Key extends TextKey> = Key extends keyof NamesInValues ? NamesInValues[Key] : NamesIn<Key>

/** The stretches of a rich text that a caller binds to elements. */
export type TagName<Key extends TextKey> = Key extends keyof TagsInValues ? TagsInValues[Key] : TagsIn<Key>

type NamesIn<Text extends string> = Text extends `${string}{{${infer Name}}}${infer Rest}`
  ? Name | NamesIn<Rest>
  : never

type TagsIn<Text extends string> = Text extends `${string}</${infer Name}>${infer Rest}`
  ? Name | TagsIn<Rest>
  : Text extends `${string}<${infer Name} />${string}`
    ? Name
    : never

/** These keys are names, not texts: what they ask for stands in their English text. */
interface NamesInValues {
  'network error tips': 'host'
  'network proxy error tips': 'proxy'
  'ai provider no implemented paint tips': 'aiProvider'
}

interface TagsInValues {
  'ai provider no implemented paint tips': '0'
  'unknown error tips': '0'
}
