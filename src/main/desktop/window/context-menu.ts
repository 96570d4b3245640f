import type { MenuEntry, MenuTarget } from '../../../shared/channels/frame-channels'
import type { ShellWindow } from '../shell/shell'
import { labelsFor } from './menu-labels'

interface Line extends MenuEntry {
  run(): Promise<void>
}

/** The menu for text, where the page has none of its own. */
export async function showContextMenu(
  window: ShellWindow,
  { x, y, editable, selection }: MenuTarget,
  { locale, debug }: { locale: string; debug: boolean },
): Promise<void> {
  if (!selection.trim() && !editable) return
  const label = labelsFor(locale)
  const selected = selection !== ''
  const lines: (Line | null)[] = [
    { label: label('Copy'), key: shown('C'), enabled: selected, run: () => window.edit('copy') },
    { label: label('Cut'), key: shown('X'), enabled: selected && editable, run: () => window.edit('cut') },
    { label: label('Paste'), key: shown('V'), enabled: editable, run: () => window.edit('paste') },
    {
      label: label('Paste as Plain Text'),
      key: shown('Shift+V'),
      enabled: editable,
      run: () => window.edit('pasteAndMatchStyle'),
    },
    null,
    { label: label('Select All'), key: shown('A'), run: () => window.edit('selectAll') },
    ...(debug ? [{ label: 'Inspect element', run: () => window.openDevTools() }] : []),
  ]
  const entries = lines.map(line => line && { label: line.label, key: line.key, enabled: line.enabled })
  await lines[await window.popup(entries, x, y)]?.run()
}

const shown = (key: string) => (process.platform === 'darwin' ? `⌘${key.replace('Shift+', '⇧')}` : `Ctrl+${key}`)
