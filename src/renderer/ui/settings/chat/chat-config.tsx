/*
 * Draws the controls for one chat's model settings and reports each change upwards without keeping
 * any state. The values shown come from the chat's settings, with the program's settings standing
 * in for streaming and pausing where the chat has no choice of its own. Every control calls
 * `onSettingsChange` with just the field it changed, so the caller has to merge that into what it
 * holds and pass the result back in. The provider decides about two rows: the cache duration is
 * shown for Claude alone, and the stream switch is left out for one provider.
 */
import { Switch } from '@mantine/core'
import type { ReactNode } from 'react'
import type { SessionSettings } from '../../../../shared/settings/session-settings'
import { MAX_TOOL_CALLS_BEFORE_CONFIRMATION, shouldPauseOnToolCallLimit } from '../../../core/pauses/tool-call-limit'
import { useTranslate } from '../../../locales/translate'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import { SegmentedControl } from '../../render/components/segmented-control'
import { TestId } from '../../test-ids'
import { LazyNumberInput } from '../controls/lazy-number-input'
import { SettingLabel } from '../controls/setting-label'
import { ModelNumbers } from './model-numbers'

const ids = TestId.settings

interface ChatConfigProps {
  /**
   * Undefined counts as a chat without choices: it is replaced by an empty object, so the fields
   * below can be read without a check.
   */
  settings: SessionSettings | undefined
  /**
   * Gets a part to lay over the rest, not a whole. A key whose value is undefined clears the
   * choice: picking Auto for the cache sends `claudePromptCacheTTL: undefined`, while 5m is sent
   * as it is.
   */
  onSettingsChange: (changed: Partial<SessionSettings>) => void
}

/** How the model is asked in one chat. What is not set there follows the program's settings. */
export function ChatConfig({ settings = {}, onSettingsChange }: ChatConfigProps) {
  const t = useTranslate()
  const streamsByDefault = useSettingsStore(state => state.stream)
  const pauseOnToolCallLimit = useSettingsStore(state => state.pauseOnToolCallLimit)
  // The first value that is neither null nor undefined wins, so a false counts as a choice. A chat
  // with false does not stream even if the program's setting is true; with nothing set in either
  // place it does.
  const isStreaming = settings.stream ?? streamsByDefault ?? true
  // The chat's settings and the program's value go in separately, so the switch shows what holds
  // for this chat even when it has not chosen. A click then stores the opposite of what is shown
  // as the chat's own choice.
  const isPausing = shouldPauseOnToolCallLimit(settings, { pauseOnToolCallLimit })
  const count = MAX_TOOL_CALLS_BEFORE_CONFIRMATION
  return (
    <div className="flex flex-col gap-4">
      <ModelNumbers
        settings={settings}
        onSettingsChange={onSettingsChange}
        testIds={{
          maxContextMessageCount: ids.sessionMaxContext,
          temperature: ids.sessionTemperature,
          topP: ids.sessionTopP,
        }}
      />
      <Row
        label={t('Max Output Tokens')}
        help={t(
          'Set the maximum number of tokens for model output. Please set it within the acceptable range of the model, otherwise errors may occur.',
        )}
      >
        <LazyNumberInput
          label={t('Max Output Tokens')}
          width={96}
          min={1}
          step={1024}
          allowDecimal={false}
          value={settings.maxTokens}
          onChange={maxTokens => onSettingsChange({ maxTokens })}
          inputTestId={ids.sessionMaxTokens}
        />
      </Row>
      {settings.provider === 'claude' && (
        <div className="flex flex-col gap-2">
          <SettingLabel
            label={t('Prompt cache duration')}
            help={t("Choose how long Claude keeps prompt cache entries. Auto uses Claude's default.")}
          />
          <SegmentedControl
            aria-label={t('Prompt cache duration')}
            data-testid={ids.sessionClaudePromptCacheTTL}
            value={settings.claudePromptCacheTTL ?? 'auto'}
            onChange={chosen =>
              onSettingsChange({ claudePromptCacheTTL: chosen === '5m' || chosen === '1h' ? chosen : undefined })
            }
            data={[
              { value: 'auto', label: t('Auto') },
              { value: '5m', label: t('5 min') },
              { value: '1h', label: t('1 hour') },
            ]}
          />
        </div>
      )}
      {settings.provider !== 'parlane-ai' && (
        <Row label={t('Stream output')}>
          <Switch
            aria-label={t('Stream output')}
            checked={isStreaming}
            onChange={() => onSettingsChange({ stream: !isStreaming })}
          />
        </Row>
      )}
      <Row
        label={t('Pause after every {{count}} steps', { count })}
        help={t(
          "Long tasks pause for confirmation after every {{count}} steps so you can check they're on track. Turn off to let them run uninterrupted.",
          { count },
        )}
      >
        <Switch
          aria-label={t('Pause after every {{count}} steps', { count })}
          data-testid={ids.sessionPauseOnToolCallLimitSwitch}
          checked={isPausing}
          onChange={() => onSettingsChange({ pauseOnToolCallLimit: !isPausing })}
        />
      </Row>
    </div>
  )
}

/**
 * Puts the label at the start and the control at the end of one line. The label is not tied to the
 * control here, which is why the controls above are given a name of their own for screen readers.
 */
function Row({ label, help, children }: { label: string; help?: string; children: ReactNode }) {
  return (
    <div className="flex min-h-8 items-center justify-between gap-3">
      <SettingLabel label={label} help={help} />
      {children}
    </div>
  )
}
