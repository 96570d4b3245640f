import { ActionIcon, Badge, Switch } from '@mantine/core'
import { IconDots } from '@tabler/icons-react'
import { memo } from 'react'
import type { DiscoveredSkill } from '../../../../shared/skills/skills'
import { useTranslate } from '../../../locales/translate'
import { ActionMenu } from '../../render/components/action-menu/action-menu'
import type { ActionMenuItem } from '../../render/components/action-menu/action-menu-items'
import { AppTooltip } from '../../render/components/app-tooltip'

interface SkillCardProps {
  skill: DiscoveredSkill
  isEnabled: boolean
  onSwitch: (name: string, isOn: boolean) => void
  /** What can be done with it, for skills that people have installed. */
  getActions?: (skill: DiscoveredSkill) => ActionMenuItem[]
}

export const SkillCard = memo(function SkillCard({ skill, isEnabled, onSwitch, getActions }: SkillCardProps) {
  const t = useTranslate()
  const { name, description, source } = skill
  return (
    <li
      data-off={!isEnabled || undefined}
      className="flex min-w-0 flex-col gap-2 rounded-lg border border-line p-4 data-off:opacity-72"
    >
      <div className="flex min-h-7 items-center gap-2">
        <h4 className="min-w-0 flex-1 truncate font-semibold" title={name}>
          {name}
        </h4>
        {getActions && (
          <ActionMenu items={getActions(skill)} title={name} position="bottom-end">
            <ActionIcon aria-label={`${t('More')}: ${name}`}>
              <IconDots size={18} />
            </ActionIcon>
          </ActionMenu>
        )}
        <Switch aria-label={name} checked={isEnabled} onChange={event => onSwitch(name, event.currentTarget.checked)} />
      </div>
      <AppTooltip label={description} openDelay={400} multiline maw={360}>
        <p className="line-clamp-2">{description}</p>
      </AppTooltip>
      {source && (
        <Badge color="parlane-primary" className="mt-auto max-w-full self-start">
          {source.repo ?? source.type}
        </Badge>
      )}
    </li>
  )
})
