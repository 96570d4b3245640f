// The settings of a page, drawn as the table of settings describes them.
import { Checkbox, Radio, Switch } from '@mantine/core'
import { Fragment, type ReactNode } from 'react'
import type { SettingOption } from '../../../core/settings/setting-row'
import { settingsTable, type TabledSetting, tabledSettings } from '../../../core/settings/settings-table'
import type { PlainTextKey } from '../../../locales/text-keys'
import { useTranslate } from '../../../locales/translate'
import { TestId } from '../../test-ids'
import { ChoiceSelect } from '../controls/choice-select'
import { SettingLabel } from '../controls/setting-label'
import { ModelSetting } from './model-setting'
import { SliderSetting } from './slider-setting'
import { TextSetting } from './text-setting'
import { useNeed } from './use-need'
import { useSetting } from './use-setting'

interface SettingRowsProps {
  /** The label of the page. */
  page: PlainTextKey
  /** Those below this heading, with it. Without one those that stand below none. */
  section?: PlainTextKey
  /** What stands below a setting and is more than one. */
  below?: Partial<Record<TabledSetting, ReactNode>>
  /** Where it is part of a larger one. */
  isInner?: boolean
}

/**
 * The rows follow the order of tabledSettings, so the table decides the order on the page. Without
 * a section they come back as a bare list, to stand in the layout of the caller; with one they get
 * a heading and an element of their own.
 */
export function SettingRows({ page, section, below, isInner }: SettingRowsProps) {
  const t = useTranslate()
  const rows = tabledSettings.flatMap(setting => {
    const row = settingsTable[setting]
    // Section is compared even if none was asked for: undefined matches only rows that have none.
    // A page with sections therefore needs one SettingRows for each of them.
    if (row.page !== page || row.section !== section) return []
    return (
      <Fragment key={setting}>
        <SettingRow setting={setting} />
        {below?.[setting]}
      </Fragment>
    )
  })
  if (!section) return rows
  const Heading = isInner ? 'h4' : 'h3'
  return (
    <section className="flex flex-col gap-4">
      <Heading className={isInner ? 'font-medium text-tint-secondary' : 'font-semibold'}>{t(section)}</Heading>
      {rows}
    </section>
  )
}

/** One setting, for a page that puts something between them. */
export function SettingRow({ setting }: { setting: TabledSetting }) {
  const t = useTranslate()
  const row = settingsTable[setting]
  const [stored, store] = useSetting(setting)
  // Stands before the early return, since React needs the same hooks on each rendering. A row
  // without a page or without needs hands on undefined, which counts as met.
  const isPossible = useNeed(row.page && row.needs)
  // While a need is still being looked up the answer is false, so the row appears only once it is
  // known to be met. Rows with the control 'checked' are not drawn here; CheckedSetting draws
  // those.
  if (!row.page || row.control === 'checked' || !isPossible) return null
  const label = t(row.label)
  const description = row.description && t(row.description)
  if (row.control === 'switch') {
    // Nothing stored and absent true give true: the switch shows on, and the first click stores
    // false. A stored false stays false, as ?? passes over only null and undefined.
    const isOn = stored ?? row.absent ?? false
    return <Switch label={label} description={description} checked={isOn === true} onChange={() => store(!isOn)} />
  }
  if (row.control === 'checkbox') {
    // Unlike the switch, the checkbox doesn't look at absent. Undefined shows as off, and the
    // first click stores true.
    const change = () => store(stored !== true)
    return <Checkbox label={label} description={description} checked={stored === true} onChange={change} />
  }
  if (row.control === 'text')
    return <TextSetting {...row} label={label} value={String(stored ?? '')} onChange={store} />
  if (row.control === 'slider') return <SliderSetting {...row} label={label} value={Number(stored)} onChange={store} />
  if (row.control === 'model') {
    // Narrows the stored value to what ModelSetting takes. Anything that isn't an object counts as
    // no choice.
    const chosen = typeof stored === 'object' ? stored : undefined
    const testId = setting === 'defaultChatModel' ? TestId.settings.defaultChatModel : undefined
    return <ModelSetting {...row} chosen={chosen} onChoose={store} testId={testId} />
  }
  // Each row has a type of its own for its options. They are widened here, so one search and one
  // way of drawing serve texts and numbers alike.
  const options: readonly SettingOption<string | number>[] = row.options
  const find = (wanted: unknown) => options.find(({ value }) => value === wanted)
  // One that is offered no more counts as never chosen.
  const chosen = find(stored) ?? find(row.absent)
  // Radios compare texts, so the chosen value and the value of each option go through String in
  // the same way. Changing one without the other would leave no radio marked.
  if (row.control === 'radio') {
    return (
      <Radio.Group label={label} description={description} value={String(chosen?.value)} onChange={store}>
        <div className="flex flex-wrap gap-x-6 gap-y-2">
          {options.map(({ value, label }) => (
            <Radio
              key={value}
              value={String(value)}
              label={typeof label === 'string' ? t(label) : label.inEveryLanguage}
            />
          ))}
        </div>
      </Radio.Group>
    )
  }
  // Shared by both ways to draw the select. With help, the visible label moves into SettingLabel,
  // and aria-label keeps the name on the select itself, by which screen readers find it.
  const choice = { options, chosen, onChoose: store, className: 'max-w-xs' }
  if (!row.help) return <ChoiceSelect {...choice} label={label} description={description} />
  return (
    <div className="flex flex-col gap-1">
      <SettingLabel label={label} help={t(row.help)} />
      <ChoiceSelect {...choice} aria-label={label} description={description} />
    </div>
  )
}
