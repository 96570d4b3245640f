// The settings of a page, drawn as the table of settings describes them.
import { Switch } from '@mantine/core'
import type { SettingOption } from '../../../core/settings/setting-row'
import { settingsTable, type TabledSetting, tabledSettings } from '../../../core/settings/settings-table'
import type { PlainTextKey } from '../../../locales/text-keys'
import { useTranslate } from '../../../locales/translate'
import { TestId } from '../../test-ids'
import { ChoiceSelect } from '../controls/choice-select'
import { SettingLabel } from '../controls/setting-label'
import { ModelSetting } from './model-setting'
import { useSetting } from './use-setting'

interface SettingRowsProps {
  /** The label of the page. */
  page: PlainTextKey
  /** Those below this heading, with it. Without one those that stand below none. */
  section?: PlainTextKey
}

export function SettingRows({ page, section }: SettingRowsProps) {
  const t = useTranslate()
  const rows = tabledSettings.flatMap(setting => {
    const row = settingsTable[setting]
    return row.page === page && row.section === section ? <SettingRow key={setting} setting={setting} /> : []
  })
  if (!section) return rows
  return (
    <section className="flex flex-col gap-4">
      <h3 className="font-semibold">{t(section)}</h3>
      {rows}
    </section>
  )
}

function SettingRow({ setting }: { setting: TabledSetting }) {
  const t = useTranslate()
  const row = settingsTable[setting]
  const [stored, store] = useSetting(setting)
  if (!row.page || row.control === 'checked') return null
  const label = t(row.label)
  const description = row.description && t(row.description)
  if (row.control === 'switch') {
    const isOn = stored ?? row.absent ?? false
    return <Switch label={label} description={description} checked={isOn === true} onChange={() => store(!isOn)} />
  }
  if (row.control === 'model') {
    const chosen = typeof stored === 'object' ? stored : undefined
    const testId = setting === 'defaultChatModel' ? TestId.settings.defaultChatModel : undefined
    return <ModelSetting {...row} chosen={chosen} onChoose={store} testId={testId} />
  }
  const options: readonly SettingOption<string | number>[] = row.options
  const find = (wanted: unknown) => options.find(({ value }) => value === wanted)
  // One that is offered no more counts as never chosen.
  const choice = { options, chosen: find(stored) ?? find(row.absent), onChoose: store, className: 'max-w-xs' }
  if (!row.help) return <ChoiceSelect {...choice} label={label} description={description} />
  return (
    <div className="flex flex-col gap-1">
      <SettingLabel label={label} help={t(row.help)} />
      <ChoiceSelect {...choice} aria-label={label} description={description} />
    </div>
  )
}
