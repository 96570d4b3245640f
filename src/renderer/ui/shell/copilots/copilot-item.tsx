/*
 * Shows one copilot as a card with its face, name, a short text and a footer. A click on the card
 * opens CopilotDetailModal, whose open state each card keeps for itself. People's own copilots
 * also get a menu to edit, pin or delete them, which goes through the shared copilot actions and
 * not through callbacks of the parent.
 */
import { ActionIcon, Highlight } from '@mantine/core'
import { IconDots, IconPencil, IconPin, IconPinFilled, IconPinnedOff, IconTrash } from '@tabler/icons-react'
import { useState } from 'react'
import type { Copilot } from '../../../agent/copilots/copilot'
import { useTranslate } from '../../../locales/translate'
import { CopilotFace } from '../../chat/home/copilot-face'
import { ActionMenu } from '../../render/components/action-menu/action-menu'
import { deleteCopilot, editCopilot, pinCopilot } from './copilot-actions'
import { CopilotDetailModal } from './copilot-detail-modal'
import { CopilotFooter, type CopilotType } from './copilot-footer'

interface CopilotItemProps {
  copilot: Copilot
  type?: CopilotType
  /**
   * Marked in the name and in the text below it; the empty default marks nothing.
   */
  highlightTerm?: string
}

/** A copilot as a card, which opens all that there is to read of it. */
export function CopilotItem({ copilot, type = 'local', highlightTerm = '' }: CopilotItemProps) {
  const [isOpen, setOpen] = useState(false)
  // It has to be positioned: the name's button stretches an invisible layer over its nearest
  // positioned ancestor, which makes the whole card clickable. The menu's button lies above that
  // layer with its own z-index, or else a click on it would open the details.
  return (
    <li className="relative flex flex-col gap-2 rounded-lg border border-line p-4 hover:bg-background-hover">
      <div className="flex items-start gap-3">
        <CopilotFace {...copilot} className="size-10" />
        <button
          type="button"
          // The whole card is the button.
          className="min-h-10 min-w-0 flex-1 self-center text-start font-medium after:absolute after:inset-0 after:rounded-lg focus-visible:outline-none focus-visible:after:outline-2 focus-visible:after:outline-tint-brand"
          onClick={() => setOpen(true)}
        >
          <Highlight component="span" dir="auto" highlight={highlightTerm} className="line-clamp-2 w-fit wrap-anywhere">
            {copilot.name}
          </Highlight>
        </button>
        {type === 'local' && <CopilotMenu copilot={copilot} />}
      </div>
      <Highlight
        component="p"
        dir="auto"
        highlight={highlightTerm}
        c="parlane-secondary"
        className="line-clamp-2 w-fit wrap-anywhere"
      >
        {copilot.description || copilot.prompt.slice(0, LONGEST_EXCERPT)}
      </Highlight>
      <CopilotFooter copilot={copilot} type={type} className="mt-auto" />
      <CopilotDetailModal opened={isOpen} onClose={() => setOpen(false)} type={type} copilot={copilot} />
    </li>
  )
}

/** More than two lines ever show. */
const LONGEST_EXCERPT = 500

function CopilotMenu({ copilot }: { copilot: Copilot }) {
  const t = useTranslate()
  // Copilots that were never pinned may lack the field, which counts as not pinned.
  const isPinned = copilot.starred ?? false
  return (
    <ActionMenu
      position="bottom-end"
      title={copilot.name}
      items={[
        { text: t('Edit'), icon: IconPencil, onClick: () => void editCopilot(copilot) },
        {
          text: isPinned ? t('Unpin') : t('Pin'),
          icon: isPinned ? IconPinnedOff : IconPin,
          // Pinning turns the stored value round, so the same action serves both labels. The
          // promise goes back to the menu and resolves even if saving failed, as the action
          // reports that itself.
          onClick: () => pinCopilot(copilot),
        },
        { divider: true },
        { text: t('Delete'), icon: IconTrash, doubleCheck: true, onClick: () => deleteCopilot(copilot) },
      ]}
    >
      <ActionIcon
        aria-label={t('{{label}}: {{value}}', { label: t('More'), value: copilot.name })}
        className="relative z-1"
      >
        {isPinned ? <IconPinFilled size={18} className="text-tint-brand" /> : <IconDots size={18} />}
      </ActionIcon>
    </ActionMenu>
  )
}
