/*
 * Shows the message count, the temperature and topP with a control for each, and keeps none of
 * them itself. The values come in through settings, and a change goes out through onSettingsChange
 * as an object with the one number that was touched. The same controls can therefore serve
 * different owners of the settings.
 */
import { chatSessionSettings, type SessionSettings } from '../../../../shared/settings/session-settings'
import { useTranslate } from '../../../locales/translate'
import { MaxContextMessageCountSlider } from '../controls/max-context-message-count-slider'
import { SettingLabel } from '../controls/setting-label'
import { SliderWithInput } from '../controls/slider-with-input'

/**
 * The numbers are optional here, which lets a change name one of them and leave out the others.
 */
type Numbers = Pick<SessionSettings, 'maxContextMessageCount' | 'temperature' | 'topP'>

interface ModelNumbersProps {
  settings: Numbers
  /**
   * Has to merge what it gets into the settings. Moving the temperature to 1 reports {
   * temperature: 1 }, and putting that in place of the settings would lose the other two.
   */
  onSettingsChange: (changed: Numbers) => void
  testIds: Record<keyof Numbers, string>
}

/** How much a model reads, and how freely it answers: in one chat, or in all that begin. */
export function ModelNumbers({ settings, onSettingsChange, testIds }: ModelNumbersProps) {
  const t = useTranslate()
  // The slider for messages needs a number, so the default for chats fills in where none is set.
  // The other two are passed on even when undefined.
  const { maxContextMessageCount = chatSessionSettings().maxContextMessageCount, temperature, topP } = settings
  return (
    <>
      <MaxContextMessageCountSlider
        value={maxContextMessageCount}
        onChange={value => onSettingsChange({ maxContextMessageCount: value })}
        inputTestId={testIds.maxContextMessageCount}
      />
      <div className="flex flex-col gap-1">
        <SettingLabel
          label={t('Temperature')}
          help={t(
            'Modify the creativity of AI responses; the higher the value, the more random and intriguing the answers become, while a lower value ensures greater stability and reliability.',
          )}
        />
        <SliderWithInput
          label={t('Temperature')}
          max={2}
          value={temperature}
          onChange={value => onSettingsChange({ temperature: value })}
          inputTestId={testIds.temperature}
        />
      </div>
      <div className="flex flex-col gap-1">
        <SettingLabel
          label="Top P"
          help={t(
            'The topP parameter controls the diversity of AI responses: lower values make the output more focused and predictable, while higher values allow for more varied and creative replies.',
          )}
        />
        <SliderWithInput
          label="Top P"
          value={topP}
          onChange={value => onSettingsChange({ topP: value })}
          inputTestId={testIds.topP}
        />
      </div>
    </>
  )
}
