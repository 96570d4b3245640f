/*
 * Draws the button and menu that set a model's thinking level in a chat. The hook supplies the
 * model with its API style and the current level; the shared capability check then decides between
 * a greyed button with a reason, nothing at all, and the menu. Picking an option hands its level
 * to the hook, whose new level comes back on the next render and changes the button's name, colour
 * and icon. The tables turn levels and reasons into text keys and colours.
 */
import { ActionIcon, Menu } from '@mantine/core'
import { type ComponentProps, memo } from 'react'
import {
  type ApiStyleDisabledReason,
  getReasoningControlCapabilities,
} from '../../../../../shared/models/reasoning/capabilities'
import {
  getReasoningControlOptions,
  type ReasoningControlLevel,
  type ReasoningControlOption,
} from '../../../../../shared/models/reasoning/levels'
import type { PlainTextKey } from '../../../../locales/text-keys'
import { useTranslate } from '../../../../locales/translate'
import { AppTooltip } from '../../../render/components/app-tooltip'
import { useIsSmallScreen } from '../../../render/theme/screen-size'
import { TestId } from '../../../test-ids'
import { runAction } from '../message-actions/run-action'
import { ThinkingEffortIcon, ThinkingLevelBadge } from './thinking-effort-icon'
import { useThinkingLevel } from './use-thinking-level'

interface ThinkingEffortControlProps {
  /** "new" for a chat that does not exist yet. */
  sessionId: string
  provider: string
  modelId: string
}

/**
 * Keyed by an option's label, not its level: there is no level "on", so an option that reads On
 * carries one of the other levels.
 */
const LABELS: Record<ReasoningControlOption['label'], PlainTextKey> = {
  default: 'Default',
  off: 'Off',
  on: 'On',
  low: 'Low',
  medium: 'Medium',
  high: 'High',
}

/**
 * Medium and high share a colour; the dots of the badge tell them apart.
 */
const COLORS: Record<ReasoningControlLevel, string> = {
  default: 'parlane-tertiary',
  off: 'parlane-tertiary',
  low: 'parlane-secondary',
  medium: 'parlane-brand',
  high: 'parlane-brand',
}

/**
 * A Record over the whole union, so a reason added to the type will not compile until it has a
 * text here.
 */
const DISABLED_REASONS: Record<ApiStyleDisabledReason, PlainTextKey> = {
  'requires-anthropic-api-style':
    'Thinking controls are disabled because this Claude model is not exposed through the Anthropic API style.',
  'requires-google-api-style':
    'Thinking controls are disabled because this Gemini model is not exposed through the Google API style.',
  'requires-openai-api-style':
    'Thinking controls are disabled because this GPT model is not exposed through an OpenAI API style.',
  'requires-deepseek-api-style':
    'Thinking controls are disabled because this DeepSeek model is not exposed through the DeepSeek API style.',
  'requires-qwen-api-style':
    'Thinking controls are disabled because this Qwen model is not exposed through the Qwen API style.',
  'requires-xai-api-style':
    'Thinking controls are disabled because this Grok model is not exposed through the xAI API style.',
}

/** Says how much a model is to think before it answers. Nothing for a model that can't be told. */
export const ThinkingEffortControl = memo(({ sessionId, provider, modelId }: ThinkingEffortControlProps) => {
  const t = useTranslate()
  // The hook returns the model together with its API style, and the capabilities are judged on
  // that rather than on the bare id. All hooks run before the early returns below, since React
  // needs the same hooks on each render.
  const { model, level, chooseLevel } = useThinkingLevel(sessionId, provider, modelId)
  const { supported, disabledReason } = getReasoningControlCapabilities(provider, model)
  const iconSize = useIsSmallScreen() ? 22 : 18
  // Tested before the support check, so a model that has a reason shows it even if it counts as
  // unsupported. A model with neither a reason nor support draws nothing.
  if (disabledReason) {
    return (
      <AppTooltip label={t(DISABLED_REASONS[disabledReason])} multiline maw={320}>
        {/* One that is really disabled can't be reached by keyboard, and would keep its reason to itself. */}
        <ActionIcon
          size={32}
          radius="xl"
          aria-disabled
          aria-label={t('Thinking Effort')}
          className="cursor-not-allowed overflow-visible opacity-50"
          data-testid={TestId.reasoning.trigger}
        >
          <ThinkingEffortIcon level="off" size={iconSize} />
        </ActionIcon>
      </AppTooltip>
    )
  }
  if (!supported) return null

  // Provider and model decide the list, so the choices differ: the DeepSeek reasoner in the tests
  // gets Default, Off and On.
  const options = getReasoningControlOptions(provider, model)
  // A level that is not among the model's options is shown under its own name, which works because
  // each level is also a key of LABELS.
  const label = options.find(option => option.level === level)?.label ?? level
  const name = t('Thinking: {{level}}', { level: t(LABELS[label]) })
  return (
    <Menu position="top-start" transitionProps={{ transition: 'pop', duration: 200 }}>
      <Menu.Target>
        <Trigger name={name} level={level} iconSize={iconSize} />
      </Menu.Target>
      <Menu.Dropdown data-testid={TestId.reasoning.menu}>
        <Menu.Label>{t('Thinking Effort')}</Menu.Label>
        {options.map(option => (
          <Menu.RadioItem
            key={option.level}
            value={option.level}
            checked={option.level === level}
            color={option.level === level ? 'parlane-brand' : undefined}
            closeMenuOnClick
            // The colour says it already.
            classNames={{ itemIndicator: 'hidden' }}
            data-testid={TestId.reasoning.level(option.level)}
            onChange={runAction(() => chooseLevel(option.level))}
          >
            <span className="flex items-center gap-2">
              <ThinkingLevelBadge level={option.level} size={14} />
              {t(LABELS[option.label])}
            </span>
          </Menu.RadioItem>
        ))}
      </Menu.Dropdown>
    </Menu>
  )
})
// The component inside memo is an unnamed arrow function, so developer tools would have no name to
// show.
ThinkingEffortControl.displayName = 'ThinkingEffortControl'

/** The menu hands it all that a button needs to open one. */
function Trigger({
  name,
  level,
  iconSize,
  ...button
}: ComponentProps<'button'> & { name: string; level: ReasoningControlLevel; iconSize: number }) {
  // While the menu is open the tooltip is forced shut, so that it doesn't lie over the menu;
  // undefined leaves it to hover and focus again. The menu's props are spread first, so the size,
  // colour, name and test id set after them win.
  return (
    <AppTooltip label={name} opened={button['aria-expanded'] ? false : undefined}>
      <ActionIcon
        {...button}
        size={32}
        radius="xl"
        color={COLORS[level]}
        className="overflow-visible" // The mark of a level stands out at the corner.
        aria-label={name}
        data-testid={TestId.reasoning.trigger}
      >
        <ThinkingEffortIcon level={level} size={iconSize} />
      </ActionIcon>
    </AppTooltip>
  )
}
