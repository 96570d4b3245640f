/*
 * Lets people switch automatic summarizing on or off, edit the prompt for it and set how full the
 * context window may get before it starts. The parts read their settings themselves and write
 * changes straight back, so there is no step that saves the whole section. The switch reaches the
 * threshold as isDisabled, while the prompt stays editable, because manual compression uses it
 * too. A drag on the threshold changes the number and the explanation at once, but is stored when
 * the slider is let go.
 */
import { Button, Slider, Switch } from '@mantine/core'
import { useId } from 'react'
import { languageNameMap } from '../../../../shared/settings/languages'
import { DEFAULT_COMPACTION_THRESHOLD } from '../../../../shared/settings/settings'
import { getDefaultCompactionPrompt } from '../../../core/compaction/compaction-prompt'
import type { PlainTextKey } from '../../../locales/text-keys'
import { useTranslate } from '../../../locales/translate'
import { rendererApplication } from '../../../platform/application'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import { useDraggedValue } from '../controls/lazy-slider'
import { PromptField } from '../controls/prompt-field'
import { SettingLabel } from '../controls/setting-label'
import { useSetting } from '../rows/use-setting'

/** When and how older messages are summarized, in every chat that says nothing else. */
export function ContextManagementSection() {
  const t = useTranslate()
  const [isOn, setOn] = useSetting('autoCompaction')
  return (
    <section className="flex flex-col gap-4">
      <h3 className="font-semibold">{t('Context Management')}</h3>
      <Switch
        aria-label={t('Auto Compaction')}
        label={
          <SettingLabel
            label={t('Auto Compaction')}
            help={t(
              'Automatically summarize and compact conversation history when context size exceeds the threshold, preserving key information while reducing token usage.',
            )}
          />
        }
        description={t('When enabled, conversations will be automatically summarized to manage context window usage.')}
        checked={isOn}
        onChange={() => setOn(!isOn)}
      />
      <CompactionPrompt />
      <CompactionThreshold isDisabled={!isOn} />
    </section>
  )
}

function CompactionPrompt() {
  const t = useTranslate()
  const language = useSettingsStore(settings => settings.language)
  // Undefined as long as nobody has written a prompt. The field then shows the built-in one for
  // the language that is set, so it changes along with the language, while a stored text stays as
  // it is.
  const stored = useSettingsStore(settings => settings.compactionPrompt)
  // Serves the field and the button alike: storing undefined takes the own prompt away, which
  // brings the built-in one back into the field and disables the button.
  const store = (compactionPrompt: string | undefined) =>
    rendererApplication.settings.updateSettings({ compactionPrompt })
  return (
    <div className="flex flex-col items-end gap-1">
      <PromptField
        className="w-full"
        label={t('Compaction Prompt')}
        description={t('Used for automatic and manual compression. Leave empty to use the built-in prompt.')}
        minRows={5}
        maxRows={10}
        value={stored ?? getDefaultCompactionPrompt(languageNameMap[language])}
        onStore={store}
      />
      <Button size="compact-sm" variant="subtle" disabled={stored === undefined} onClick={() => store(undefined)}>
        {t('Restore Default')}
      </Button>
    </div>
  )
}

function CompactionThreshold({ isDisabled }: { isDisabled: boolean }) {
  const t = useTranslate()
  // Ties the explanation to the thumb, so that screen readers tell what the chosen share means.
  const explanationId = useId()
  // A fraction of the context window, not a percentage. The default stands in while nothing is
  // stored.
  const [threshold = DEFAULT_COMPACTION_THRESHOLD, store] = useSetting('compactionThreshold')
  const { dragged, slider } = useDraggedValue(threshold, store)
  const shown = dragged ?? threshold
  // Rounding hides what binary fractions leave behind: 0.55 * 100 gives 55.00000000000001, shown
  // as "55%".
  const percentage = (value: number) => `${Math.round(value * 100)}%`
  return (
    <div className="flex flex-col gap-1">
      <div className="flex items-center justify-between gap-3">
        <SettingLabel
          label={t('Compaction Threshold')}
          help={t(
            'The percentage of context window usage that triggers automatic compaction. Lower values save tokens but may lose context earlier.',
          )}
        />
        <span className="tabular-nums">{percentage(shown)}</span>
      </div>
      <Slider
        {...slider}
        disabled={isDisabled}
        min={0.4}
        max={0.9}
        step={0.05}
        label={null}
        thumbLabel={t('Compaction Threshold')}
        thumbValueText={percentage(shown)}
        thumbProps={{ 'aria-describedby': explanationId }}
      />
      <div aria-hidden className="flex justify-between text-xs text-tint-tertiary">
        <span>{t('Cost')}</span>
        <span>{t('Context')}</span>
      </div>
      <p id={explanationId} className="text-sm text-tint-tertiary">
        {t(explainThreshold(shown))}
      </p>
    </div>
  )
}

/**
 * Both limits belong to the outer texts: 0.5 still puts cost first and 0.8 already puts context
 * first, which leaves 0.55 to 0.75 as balanced. Returns a key that the caller translates.
 */
function explainThreshold(threshold: number): PlainTextKey {
  if (threshold <= 0.5) return 'Cost Priority: Compacts early to save tokens, may lose some context'
  if (threshold >= 0.8) return 'Context Priority: Preserves more context, uses more tokens'
  return 'Balanced: Good balance between cost and context preservation'
}
