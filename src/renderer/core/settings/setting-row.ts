import type { ModelSelection, Settings } from '../../../shared/settings/settings'
import type { PlainTextKey } from '../../locales/text-keys'

/** What the program knows of a setting beside its value. */
export type SettingRow<Value> = Readable<Value> & ((Shown & Control<Value>) | NotShown)

interface Shown {
  /** The label of the page that shows it, where it stands in the order of the table. */
  page: PlainTextKey
  /** The heading above it. */
  section?: PlainTextKey
  label: PlainTextKey
  /** Stands below it. */
  description?: PlainTextKey
  /** Stored in the same breath, whatever is chosen. */
  alsoStores?: Partial<Settings>
  /** It stands there only where this exists, as it would change nothing elsewhere. */
  needs?: SettingNeed
}

export type SettingNeed = 'desktop' | 'updater'

interface NotShown {
  page?: undefined
  /** Where people change it nevertheless. */
  location?: string
}

interface Readable<Value> {
  /** What it counts as that was never chosen. */
  absent?: Value
  /** What the agent's settings command calls it. No model reads others, and never what people write: it may be a key. */
  toldAs?: string extends Value ? undefined : { name: string; description: string }
}

type Control<Value> =
  /** A key or an address. Its page draws it, since only that knows whom to ask whether it is right. */
  | (string extends Value ? { control: 'checked' } | TextControl : never)
  | ([Value] extends [boolean] ? { control: 'switch' } | { control: 'checkbox' } : never)
  | ([Value] extends [string | number] ? ChoiceControl<Value> : never)
  | (number extends Value ? SliderControl : never)
  | ([Value] extends [ModelSelection] ? ModelControl : never)

/** A short text, which counts when people leave its field: half of it could do harm. */
export interface TextControl {
  control: 'text'
  placeholder: string
  /** Without it any text is taken. */
  accepts?: (text: string) => boolean
}

export interface SliderControl {
  control: 'slider'
  min: number
  max: number
  /** The value that most people keep. */
  mark: number
}

interface ChoiceControl<Value> {
  /** A list that opens, or all options at once where there are only a few. */
  control: 'choice' | 'radio'
  options: readonly SettingOption<Value>[]
  /** Opens beside the label. */
  help?: PlainTextKey
}

export interface ModelControl {
  control: 'model'
  models: 'chat' | 'vision' | 'embedding' | 'rerank'
  /** What happens without a choice; where it is missing, the hosted service helps out for those who use it. */
  auto?: PlainTextKey
}

export interface SettingOption<Value> {
  value: Value
  label: PlainTextKey | { inEveryLanguage: string }
  /** Stands below the control while this is chosen. */
  description?: PlainTextKey
  /** What a model reads in place of the value. */
  toldAs?: string
}
