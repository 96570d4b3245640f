/*
 * Shows an item's links as buttons. A click goes to the caller's `onSelect`, as in the preview
 * with its frame, or else opens the link.
 */
import { Button } from '@mantine/core'
import { IconExternalLink } from '@tabler/icons-react'
import { platform } from '../../../platform/desktop/platform'
import { navigate } from '../../../platform/ui-state/navigation'
import { Mark } from '../mark'
import type { PreviewLink } from './inventory-item'

/**
 * Of seven links six become buttons, and a mark says "+1".
 */
const MOST_SHOWN = 6

interface PreviewLinksProps {
  links: readonly PreviewLink[]
  /** Without it a link is opened. */
  onSelect?: (link: PreviewLink) => void
}

export const PreviewLinks = ({ links, onSelect = open }: PreviewLinksProps) => (
  <div className="flex flex-wrap items-center gap-2">
    {links.slice(0, MOST_SHOWN).map(link => (
      <Button
        key={link.href}
        size="compact-sm"
        variant="outline"
        rightSection={<IconExternalLink size={14} />}
        onClick={() => onSelect(link)}
      >
        {link.label}
      </Button>
    ))}
    {links.length > MOST_SHOWN && <Mark>+{links.length - MOST_SHOWN}</Mark>}
  </div>
)

/**
 * A route is shown inside the program by its own navigation; any other link is handed to the
 * platform. `void` marks that its result is not waited for.
 */
function open({ kind, href }: PreviewLink): void {
  if (kind === 'route') navigate(href)
  else void platform.openLink(href)
}
