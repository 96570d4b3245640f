import type { SelectProps } from '@mantine/core'
import type { SettingOption } from '../../../core/settings/setting-row'
import { useTranslate } from '../../../locales/translate'
import { AdaptiveSelect } from '../../render/components/adaptive-select'

interface ChoiceSelectProps<Value> extends Pick<SelectProps, 'label' | 'aria-label' | 'description' | 'className'> {
  options: readonly SettingOption<Value>[]
  chosen: SettingOption<Value> | undefined
  onChoose: (value: Value) => void
}

/** Offers a few values, and says what the chosen one means where that isn't plain. */
export function ChoiceSelect<Value extends string | number>(props: ChoiceSelectProps<Value>) {
  const { options, chosen, onChoose, ...select } = props
  const t = useTranslate()
  const choose = (name: string | null) => {
    const option = options.find(({ value }) => String(value) === name)
    if (option) onChoose(option.value)
  }
  const shown = chosen ? String(chosen.value) : null
  return (
    <div className="flex flex-col gap-1.5">
      <AdaptiveSelect
        {...select}
        data={options.map(({ value, label }) => ({
          value: String(value),
          label: typeof label === 'string' ? t(label) : label.inEveryLanguage,
        }))}
        value={shown}
        onChange={choose}
        // The one that is shown can be chosen, too: another may be stored, which is offered no more.
        onOptionSubmit={name => name === shown && choose(name)}
      />
      {chosen?.description && <p className="text-xs text-tint-tertiary">{t(chosen.description)}</p>}
    </div>
  )
}
