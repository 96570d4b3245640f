/*
 * Draws the table of actions and their keys from one list of rows. Rows with fixed keys and those
 * of the search dialog are plain text without a conflict mark. The others go through one helper,
 * which gives a menu to shortcuts that have a list of options and text to the rest, both with a
 * mark if their keys are shared. No state is kept here: a choice goes out through the callback,
 * and conflicts are worked out anew from the props at each render.
 */
import type { ReactNode } from 'react'
import {
  SEND_MESSAGE_SHORTCUTS,
  type ShortcutSetting,
  TOGGLE_WINDOW_SHORTCUTS,
} from '../../../../shared/settings/shortcuts'
import type { PlainTextKey } from '../../../locales/text-keys'
import { useTranslate } from '../../../locales/translate'
import { platform } from '../../../platform/desktop/platform'
import { ShortcutSelect } from './shortcut-select'
import { ShortcutText } from './shortcut-text'
import { ToggleKeyState } from './toggle-key-state'

/** The shortcuts that people choose, each from a list of its own. */
const OPTIONS = {
  quickToggle: TOGGLE_WINDOW_SHORTCUTS,
  inputBoxSendMessage: SEND_MESSAGE_SHORTCUTS,
  inputBoxSendMessageWithoutResponse: SEND_MESSAGE_SHORTCUTS,
} satisfies Partial<{ [Name in keyof ShortcutSetting]: readonly ShortcutSetting[Name][] }>

/**
 * Follows from the lists above: a shortcut that gets a list there gets a menu in its row, with no
 * other change here.
 */
type Chosen = keyof typeof OPTIONS

/** In the order of the table. A row that names no shortcut has keys of its own, which nobody can change. */
const ROWS: readonly { action: PlainTextKey; keys: keyof ShortcutSetting | { fixed: string }; inSearch?: true }[] = [
  { action: 'Show/Hide the Application Window', keys: 'quickToggle' },
  { action: 'Focus on the Input Box', keys: 'inputBoxFocus' },
  { action: 'Focus on the Input Box and Enter Web Browsing Mode', keys: 'inputBoxWebBrowsingMode' },
  { action: 'Send', keys: 'inputBoxSendMessage' },
  { action: 'Send Without Generating Response', keys: 'inputBoxSendMessageWithoutResponse' },
  { action: 'Create a New Conversation', keys: 'newChat' },
  { action: 'New Thread', keys: 'messageListRefreshContext' },
  { action: 'Navigate to the Next Conversation', keys: 'sessionListNavNext' },
  { action: 'Navigate to the Previous Conversation', keys: 'sessionListNavPrev' },
  { action: 'Navigate to the Specific Conversation', keys: { fixed: 'mod+1-9' } },
  { action: 'Show/Hide the Search Dialog', keys: 'dialogOpenSearch' },
  { action: 'Navigate to the Previous Option (in search dialog)', keys: 'optionNavUp', inSearch: true },
  { action: 'Navigate to the Next Option (in search dialog)', keys: 'optionNavDown', inSearch: true },
  { action: 'Select the Current Option (in search dialog)', keys: 'optionSelect', inSearch: true },
]

interface ShortcutConfigProps {
  shortcuts: ShortcutSetting
  /**
   * Takes the complete set, not just the shortcut that changed.
   */
  setShortcuts: (shortcuts: ShortcutSetting) => void
}

/** A plain browser has no window that the program could hide. */
const OFFERED = ROWS.filter(({ keys }) => keys !== 'quickToggle' || platform.isDesktopLike)

/** All actions that have keys, and which those are. */
export function ShortcutConfig({ shortcuts, setShortcuts }: ShortcutConfigProps) {
  const t = useTranslate()
  // While the search is open nothing else listens, so its keys are in nobody's way.
  const everywhere = ROWS.flatMap(({ keys, inSearch }) =>
    typeof keys === 'string' && !inSearch ? shortcuts[keys] : [],
  )
  // The shortcut itself is in the list once, so only a second occurrence makes a conflict: if both
  // send actions have the same keys, the count is 2 and both are marked. Strings are compared as
  // they are stored. Two actions without keys count as equal too, but ShortcutText returns "None"
  // before it comes to the mark.
  const isConflict = (shortcut: string) => everywhere.filter(other => other === shortcut).length > 1

  // Called as a function, not rendered as a component: it is created anew at each render, and
  // React would take it for another component each time and mount the menu afresh, closing it if
  // it was open.
  const show = (label: string, keys: keyof ShortcutSetting): ReactNode => {
    const value = shortcuts[keys]
    // Also narrows the name to those that have a list, which the lookup in OPTIONS below needs.
    if (!isChosen(keys)) return <ShortcutText shortcut={value} isConflict={isConflict(value)} />
    // Copies the other shortcuts, because the callback replaces the whole set. The string comes
    // from the list of this very shortcut, so it is one that the setting allows.
    const choose = (shortcut: string) => setShortcuts({ ...shortcuts, [keys]: shortcut })
    return (
      <ShortcutSelect
        label={label}
        options={OPTIONS[keys]}
        value={value}
        onSelect={choose}
        isConflict={isConflict(value)}
      />
    )
  }
  return (
    <table className="w-full">
      <thead>
        <tr className="border-b border-line text-tint-secondary *:py-2 *:font-medium">
          <th scope="col" className="text-start">
            {t('Action')}
          </th>
          <th scope="col" className="ps-2 text-end sm:ps-4">
            {t('Hotkeys')}
          </th>
        </tr>
      </thead>
      <tbody>
        {OFFERED.map(({ action, keys, inSearch }) => (
          <tr key={action} className="h-12 border-b border-line *:py-2">
            <th scope="row" className="min-w-28 text-start font-normal">
              {t(action)}
              {keys === 'quickToggle' && <ToggleKeyState shortcuts={shortcuts} />}
            </th>
            <td className="ps-2 text-end sm:ps-4">
              {typeof keys === 'object' || inSearch ? (
                <ShortcutText shortcut={typeof keys === 'object' ? keys.fixed : shortcuts[keys]} />
              ) : (
                show(t(action), keys)
              )}
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  )
}

/**
 * Asks the object itself at run time, so this check and the type derived from it can't drift
 * apart.
 */
const isChosen = (name: keyof ShortcutSetting): name is Chosen => name in OPTIONS
