/*
 * Draws the token gauge and the menu that opens from it, with the figures, a switch for automatic
 * compaction and a command to compress. It keeps no counts of its own: numbers and flags come in
 * as properties, and the whole set is handed on to the rows and the switch. Changes leave through
 * two optional callbacks, and a missing callback takes its entry and the divider above it out of
 * the menu. The gauge and the row for the total share one test for an approximate sum, so their
 * tildes agree.
 */
import { Loader, Menu, Switch } from '@mantine/core'
import { IconArrowsMinimize } from '@tabler/icons-react'
import type { ReactNode } from 'react'
import { formatCompactNumber } from '../../../../core/format/numbers'
import type { ContextTokens } from '../../../../engine/context/use-context-tokens'
import { useTranslate } from '../../../../locales/translate'
import { AppTooltip } from '../../../render/components/app-tooltip'
import { useHoverMenu } from '../../../render/components/use-hover-menu'
import { TokenGauge } from './token-gauge'

interface TokenUsageMenuProps extends ContextTokens {
  /** Of the model, where it is known. */
  contextWindow: number | undefined
  /** The largest safe integer means that there is no limit. */
  maxContextMessageCount: number | undefined
  autoCompactionEnabled: boolean
  /**
   * While true, the item is disabled and shows a loader in place of its switch.
   */
  isCompacting: boolean
  /** A chat that doesn't exist yet has neither this nor the next one. */
  onAutoCompactionChange?: (isEnabled: boolean) => void
  /**
   * Having the callback is not enough: the entry also needs contextTokens above 0, as an empty
   * context leaves nothing to compress.
   */
  onCompressClick?: () => void
}

/** The gauge, and behind it what the next request is made of. */
export function TokenUsageMenu(props: TokenUsageMenuProps) {
  const { contextTokens, totalTokens, contextWindow, onAutoCompactionChange, onCompressClick } = props
  const t = useTranslate()
  // Two halves of one hover menu: the target half reaches the button by way of TokenGauge, which
  // hands on the properties it doesn't use itself.
  const { menu, target } = useHoverMenu()
  return (
    // To the side on which the button to send is not.
    <Menu {...menu} position="top-end" transitionProps={{ transition: 'pop', duration: 200 }}>
      <Menu.Target>
        <TokenGauge
          totalTokens={totalTokens}
          contextWindow={contextWindow}
          isApproximate={isTotalApproximate(props)}
          isCalculating={props.isCalculating}
          {...target}
        />
      </Menu.Target>
      <Menu.Dropdown miw={230} maw="calc(100vw - 1rem)">
        <Menu.Label>{t('Estimated Token Usage')}</Menu.Label>
        <Figures {...props} />
        {onAutoCompactionChange && (
          <>
            <Menu.Divider />
            <AutoCompactionItem {...props} onChange={onAutoCompactionChange} />
          </>
        )}
        {onCompressClick && contextTokens > 0 && (
          <>
            <Menu.Divider />
            <Menu.Item color="parlane-brand" leftSection={<IconArrowsMinimize size={16} />} onClick={onCompressClick}>
              {t('Compress Conversation')}
            </Menu.Item>
          </>
        )}
      </Menu.Dropdown>
    </Menu>
  )
}

function Figures(props: TokenUsageMenuProps) {
  const { currentInputTokens, contextTokens, totalTokens, contextWindow, isCalculating } = props
  // An undefined limit counts as none, just like the largest safe integer.
  const { messageCount, pendingMessageCount, maxContextMessageCount = Number.MAX_SAFE_INTEGER } = props
  const t = useTranslate()
  // With 10 messages and a limit of 12 the row reads "10 / 12", without a limit just "10".
  const isLimited = maxContextMessageCount < Number.MAX_SAFE_INTEGER
  return (
    <div className="px-3 pb-1 text-sm">
      <Figure name={t('Current input')}>{format(currentInputTokens, props.isCurrentInputApproximate)}</Figure>
      <Figure name={t('Context')}>
        {pendingMessageCount > 0 && (
          <span className="text-tint-tertiary">{`(${messageCount - pendingMessageCount}/${messageCount}) `}</span>
        )}
        {format(contextTokens, props.isContextApproximate)}
      </Figure>
      <Figure name={t('Context messages')}>
        {isLimited ? `${messageCount} / ${maxContextMessageCount}` : messageCount}
      </Figure>
      <Menu.Divider />
      <div className="font-semibold">
        <Figure name={t('Total')}>
          {isCalculating && <Loader size={12} className="me-1.5 inline-block" />}
          {format(totalTokens, isTotalApproximate(props))}
        </Figure>
      </div>
      {contextWindow ? <Figure name={t('Model limit')}>{format(contextWindow)}</Figure> : null}
    </div>
  )
}

function Figure({ name, children }: { name: string; children: ReactNode }) {
  return (
    <div className="flex justify-between gap-6 py-0.5 tabular-nums">
      <span>{name}:</span>
      <span>{children}</span>
    </div>
  )
}

/**
 * The tooltip is there only while the window is undefined, and even then the item can be pressed:
 * what disables it is a running compaction. A press reports the new state through onChange, and
 * the switch shows it once autoCompactionEnabled comes back changed.
 */
function AutoCompactionItem({
  autoCompactionEnabled,
  isCompacting,
  contextWindow,
  onChange,
}: TokenUsageMenuProps & { onChange: (isEnabled: boolean) => void }) {
  const t = useTranslate()
  return (
    <AppTooltip label={t('Context window unknown for this model')} disabled={contextWindow !== undefined}>
      <Menu.CheckboxItem
        checked={autoCompactionEnabled}
        disabled={isCompacting}
        onChange={onChange}
        styles={{ itemIndicator: { display: 'none' } }}
        rightSection={
          isCompacting ? (
            <span className="flex items-center gap-1.5">
              <Loader size={12} />
              {t('Compacting...')}
            </span>
          ) : (
            // Only shows the state: the row is what people press.
            <span inert>
              <Switch size="xs" checked={autoCompactionEnabled} readOnly tabIndex={-1} />
            </span>
          )
        }
      >
        {t('Auto Compaction')} <span className="text-tint-tertiary">({t('This session')})</span>
      </Menu.CheckboxItem>
    </AppTooltip>
  )
}

/**
 * A count still under way makes the sum uncertain even when neither part is marked approximate,
 * and one approximate part is enough as well.
 */
function isTotalApproximate(tokens: ContextTokens): boolean {
  return tokens.isCalculating || tokens.isCurrentInputApproximate || tokens.isContextApproximate
}

/**
 * 2000 with the flag set gives "~2K". The model limit is passed without the flag, so it has no
 * tilde.
 */
const format = (tokens: number, isApproximate = false) => `${isApproximate ? '~' : ''}${formatCompactNumber(tokens)}`
