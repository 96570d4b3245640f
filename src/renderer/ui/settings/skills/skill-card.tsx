/*
 * Draws one skill as a card with its name, a switch, a shortened description and a badge for its
 * source. Whether the skill is on is not kept here: the switch reports to the caller and shows
 * what comes back as a prop. The menu goes from a bare button to a mounted but closed menu and
 * then to an open one.
 */
import { ActionIcon, Badge, Switch } from '@mantine/core'
import { IconDots } from '@tabler/icons-react'
import { type ComponentProps, memo, useEffect, useState } from 'react'
import type { DiscoveredSkill } from '../../../../shared/skills/skills'
import { useTranslate } from '../../../locales/translate'
import { ActionMenu } from '../../render/components/action-menu/action-menu'
import type { ActionMenuItem } from '../../render/components/action-menu/action-menu-items'
import { AppTooltip } from '../../render/components/app-tooltip'

interface SkillCardProps {
  skill: DiscoveredSkill
  translatedName?: string
  translatedDescription?: string
  isEnabled: boolean
  onSwitch: (name: string, isOn: boolean) => void
  /** What can be done with it, for skills that people have installed. */
  getActions?: (skill: DiscoveredSkill) => ActionMenuItem[]
}

/**
 * memo compares props by identity, so callers should pass the same functions each time or every
 * card is drawn again.
 */
export const SkillCard = memo(function SkillCard({
  skill,
  translatedName = skill.name,
  translatedDescription = skill.description,
  isEnabled,
  onSwitch,
  getActions,
}: SkillCardProps) {
  // Below, data-off is undefined and not false for a skill that is on: React would write false
  // out, and the style asks only whether the attribute is there.
  const { name, source } = skill
  return (
    <div
      data-off={!isEnabled || undefined}
      className="flex h-full flex-col gap-2 rounded-lg border border-line p-4 data-off:opacity-72"
    >
      <div className="flex min-h-7 items-center gap-2">
        <div className="min-w-0 flex-1">
          <h4 className="truncate font-semibold" title={name}>
            {name}
          </h4>
          {translatedName !== name && (
            <p className="truncate text-xs text-tint-tertiary" title={translatedName}>
              {translatedName}
            </p>
          )}
        </div>
        {getActions && <CardMenu title={name} getItems={() => getActions(skill)} />}
        <Switch aria-label={name} checked={isEnabled} onChange={event => onSwitch(name, event.currentTarget.checked)} />
      </div>
      <AppTooltip label={translatedDescription} openDelay={400} multiline maw={360}>
        <p dir="auto" className="line-clamp-2 rtl:text-right">
          {translatedDescription}
        </p>
      </AppTooltip>
      {source && (
        <Badge color="parlane-primary" className="mt-auto max-w-full self-start">
          {source.repo ?? source.type}
        </Badge>
      )}
    </div>
  )
})

interface CardMenuProps {
  title: string
  /**
   * Called while the pressed menu renders, so cards nobody pressed build no items.
   */
  getItems: () => ActionMenuItem[]
}

/** Only a button until it is pressed: each menu listens to every key, and hundreds make writing slow. */
function CardMenu(props: CardMenuProps) {
  // Never goes back to false: after the first press the menu stays mounted and handles later
  // presses itself.
  const [isNeeded, setNeeded] = useState(false)
  return isNeeded ? <PressedMenu {...props} /> : <MenuButton title={props.title} onClick={() => setNeeded(true)} />
}

function PressedMenu({ title, getItems }: CardMenuProps) {
  // A menu gives the focus back to what had it when it opened, so its button takes it first.
  const [isOpen, setOpen] = useState(false)
  // Refs are attached before effects run, so the new button has the focus by the time this opens
  // the menu.
  useEffect(() => setOpen(true), [])
  return (
    <ActionMenu items={getItems()} title={title} position="bottom-end" opened={isOpen} onChange={setOpen}>
      <MenuButton title={title} ref={takeFocus} />
    </ActionMenu>
  )
}

/**
 * Stands outside the component to stay the same function. React calls a changed ref again, which
 * would pull the focus out of the open menu at a render.
 */
const takeFocus = (button: HTMLElement | null) => button?.focus()

/**
 * The rest, with onClick or ref, is spread last and so wins over the attributes set here.
 */
function MenuButton({ title, ...button }: { title: string } & ComponentProps<typeof ActionIcon<'button'>>) {
  const t = useTranslate()
  return (
    <ActionIcon
      aria-label={t('{{label}}: {{value}}', { label: t('More'), value: title })}
      aria-haspopup="menu"
      {...button}
    >
      <IconDots size={18} />
    </ActionIcon>
  )
}
