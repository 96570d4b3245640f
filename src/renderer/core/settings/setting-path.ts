// A setting's place in the record, with a dot before each step down: "extension.webSearch.provider".
import { asRecord } from '../../../shared/records'
import type { ModelSelection, Settings } from '../../../shared/settings/settings'

/** What people choose as one thing. */
type Whole = string | number | boolean | readonly unknown[] | ModelSelection

type PathIn<Part> = {
  [Name in keyof Part & string]-?: NonNullable<Part[Name]> extends Whole
    ? Name
    : string extends keyof NonNullable<Part[Name]>
      ? Name // a map, whose names are data
      : `${Name}.${PathIn<NonNullable<Part[Name]>>}`
}[keyof Part & string]

type ValueIn<Part, Path> = Path extends `${infer Name}.${infer Rest}`
  ? ValueIn<NonNullable<Part[Name & keyof Part]>, Rest>
  : NonNullable<Part[Path & keyof Part]>

export type SettingPath = PathIn<Settings>
export type SettingValue<Path extends SettingPath> = ValueIn<Settings, Path>

export function readSetting<Path extends SettingPath>(settings: Settings, path: Path): SettingValue<Path> | undefined {
  const value = path.split('.').reduce<unknown>((place, name) => asRecord(place)?.[name], settings)
  return (value ?? undefined) as SettingValue<Path> | undefined // as the path's type says
}

/** The fields that have to be replaced for a setting to have this value. */
export function replaceSetting(settings: Settings, path: SettingPath, value: unknown): Partial<Settings> {
  const steps = path.split('.')
  const [field = ''] = steps
  return { [field]: asRecord(replaceAt(settings, steps, value))?.[field] }
}

function replaceAt(place: unknown, [name, ...deeper]: readonly string[], value: unknown): unknown {
  if (name === undefined) return value
  const record = asRecord(place)
  return { ...record, [name]: replaceAt(record?.[name], deeper, value) }
}
