/*
 * Renders the details of one model option: icon and name, a description if there is one, a cost
 * meter, capability badges and the reason why the model is disabled, if any. Everything is derived
 * from the option on each render and no state is kept. The meter and the badges are exported as
 * well and take plain values, so they can be drawn without the card.
 */
import { Badge, Button } from '@mantine/core'
import { IconAlertTriangle, IconBulb, IconEye, IconTool } from '@tabler/icons-react'
import type { ReactNode } from 'react'
import type { ModelCapability } from '../../../../../shared/providers/provider-records'
import type { PlainTextKey } from '../../../../locales/text-keys'
import { useTranslate } from '../../../../locales/translate'
import { ModelIcon } from '../../../render/model-icon/model-icon'
import type { ModelOption } from './model-options'

/** Tells what a model costs and can do. With `onClose` it has a button for that. */
export function ModelDetailCard({ option, onClose }: { option: ModelOption; onClose?: () => void }) {
  const t = useTranslate()
  const { name, description, costLevel, capabilities, disabledReason } = option
  return (
    <div className="flex flex-col gap-3">
      <div className="flex items-center gap-2 font-semibold">
        <ModelIcon modelId={option.modelId} providerId={option.providerId} size={24} />
        <span className="wrap-anywhere">{name}</span>
      </div>
      {description && <p className="text-tint-secondary wrap-anywhere">{description}</p>}
      <Part heading={t('Pricing')}>
        <CostLevelMeter costLevel={costLevel} />
      </Part>
      <Part heading={t('Capabilities')}>
        <CapabilityBadges capabilities={capabilities} />
      </Part>
      {disabledReason && <p className="text-center text-tint-tertiary">{disabledReason}</p>}
      {onClose && (
        <Button variant="default" onClick={onClose}>
          {t('Close')}
        </Button>
      )}
    </div>
  )
}

function Part({ heading, children }: { heading: string; children: ReactNode }) {
  return (
    <div className="flex flex-col gap-1.5">
      <div className="text-xs text-tint-tertiary">{heading}</div>
      {children}
    </div>
  )
}

export function CostLevelMeter({ costLevel = '' }: { costLevel?: string }) {
  const t = useTranslate()
  // Upper and lower case count the same, and a level without an entry falls to 1: 'High' gives 3,
  // 'Medium' 2 and 'low' 1. The number fills that many of the three bars, and the warning appears
  // from 2 on.
  const level = { high: 3, medium: 2 }[costLevel.toLowerCase()] ?? 1
  return (
    <div className="flex items-center gap-3">
      <span role="img" aria-label={`Cost level ${level} of 3`} className="flex gap-1">
        {[1, 2, 3].map(bar => (
          <span
            key={bar}
            className={`h-1.5 w-6 rounded-full ${bar <= level ? 'bg-fill-brand' : 'bg-background-tertiary'}`}
          />
        ))}
      </span>
      {level > 1 && (
        <span className="flex items-center gap-1 text-xs text-tint-warning">
          <IconAlertTriangle size={14} />
          {t('Consumes more token')}
        </span>
      )}
    </div>
  )
}

/**
 * The order here is the order on screen. A capability without an entry gets no badge.
 */
const badges: { capability: ModelCapability; text: PlainTextKey; icon: typeof IconEye; color: string }[] = [
  { capability: 'vision', text: 'Vision', icon: IconEye, color: 'parlane-brand' },
  { capability: 'reasoning', text: 'Reasoning', icon: IconBulb, color: 'parlane-warning' },
  { capability: 'tool_use', text: 'Tool Use', icon: IconTool, color: 'parlane-success' },
]

export function CapabilityBadges({ capabilities }: { capabilities: readonly ModelCapability[] }) {
  const t = useTranslate()
  // Filters the table, not the model's own list: ['tool_use', 'vision'] still shows Vision first,
  // and a capability listed twice gives one badge, which keeps the keys unique.
  const shown = badges.filter(({ capability }) => capabilities.includes(capability))
  // An empty box would still take up the gap that the surrounding column puts between its
  // children.
  if (shown.length === 0) return null
  return (
    <div className="flex flex-wrap gap-1.5">
      {shown.map(({ capability, text, icon: Icon, color }) => (
        <Badge key={capability} color={color} leftSection={<Icon size={12} />}>
          {t(text)}
        </Badge>
      ))}
    </div>
  )
}
