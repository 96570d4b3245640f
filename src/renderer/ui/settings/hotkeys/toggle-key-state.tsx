import { useQuery } from '@tanstack/react-query'
import type { ToggleKeyState as State } from '../../../../shared/application/requests'
import type { ShortcutSetting } from '../../../../shared/settings/shortcuts'
import type { PlainTextKey } from '../../../locales/text-keys'
import { useTranslate } from '../../../locales/translate'
import { platform } from '../../../platform/desktop/platform'

const PROBLEMS: Partial<Record<State, PlainTextKey>> = {
  taken: 'Another program uses these keys.',
  'no keys': 'This display has no keys that also work in other programs.',
  'no such key': 'Your keyboard has no such key.',
}

/** Tells why the key that shows the window does nothing, if that is so. */
export function ToggleKeyState({ shortcuts }: { shortcuts: ShortcutSetting }) {
  const t = useTranslate()
  // Takes the key anew: the program that had it may have ended.
  const { data } = useQuery({
    queryKey: ['toggle-key', shortcuts.quickToggle],
    queryFn: () => platform.ensureShortcutConfig(shortcuts),
    gcTime: 0,
  })
  const problem = data && PROBLEMS[data]
  return (
    <span role="status" className="block text-xs text-tint-warning">
      {problem && t(problem)}
    </span>
  )
}
