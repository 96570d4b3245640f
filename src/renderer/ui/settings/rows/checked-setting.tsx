/*
 * Draws one setting of the table as a field whose value a service has to accept. The row gives the
 * label, useSetting gives the stored value and what stores it, and the caller supplies the other
 * properties of the field.
 */
import type { SettingValue } from '../../../core/settings/setting-path'
import { settingsTable, type TabledSetting } from '../../../core/settings/settings-table'
import { useTranslate } from '../../../locales/translate'
import { CheckedField, type CheckedFieldProps } from '../controls/checked-field'
import { useSetting } from './use-setting'

/**
 * Keeps the paths whose value may be any string. A path that takes only 'a' or 'b' becomes never
 * here and drops out of the union.
 */
export type TextSetting = {
  [Path in TabledSetting]: string extends SettingValue<Path> ? Path : never
}[TabledSetting]

interface CheckedSettingProps extends Omit<CheckedFieldProps, 'label' | 'value' | 'onChange'> {
  setting: TextSetting
}

/** A setting that a service has to accept. */
export function CheckedSetting({ setting, ...field }: CheckedSettingProps) {
  const t = useTranslate()
  const row = settingsTable[setting]
  // A setting that was never stored is undefined; the field then gets an empty text.
  const [value = '', store] = useSetting(setting)
  return row.page && <CheckedField {...field} label={t(row.label)} value={value} onChange={store} />
}
