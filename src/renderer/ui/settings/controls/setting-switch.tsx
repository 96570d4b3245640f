import { Switch, type SwitchProps } from '@mantine/core'
import type { Settings } from '../../../../shared/settings/settings'
import { setSettings, useSettingsStore } from '../../../platform/settings/current-settings'

/** The settings that are on or off. */
export type Toggle = {
  [Key in keyof Settings]-?: [Exclude<Settings[Key], undefined>] extends [boolean] ? Key : never
}[keyof Settings]

interface SettingSwitchProps extends Omit<SwitchProps, 'checked' | 'onChange'> {
  setting: Toggle
  /** What a setting counts as that was never chosen. */
  absent?: boolean
}

/** Shows one setting and stores it at once. */
export function SettingSwitch({ setting, absent = false, ...props }: SettingSwitchProps) {
  const isOn = useSettingsStore(state => state[setting]) ?? absent
  return <Switch {...props} checked={isOn} onChange={() => setSettings({ [setting]: !isOn })} />
}
