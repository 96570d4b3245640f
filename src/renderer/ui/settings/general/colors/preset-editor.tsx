/*
 * Edits the name and the four colours of a preset in a form. The two take different paths: the
 * name goes up to the parent with each keystroke, while a committed colour is written straight
 * into the interface's settings and comes back through `colors`. Submitting therefore passes no
 * values; it only tells the parent to store what is there.
 */
import { Button, TextInput } from '@mantine/core'
import {
  getDefaultInterfaceColors,
  type InterfaceColorMode,
  type InterfaceColors,
  isInterfaceBrandColorAllowed,
  resolveInterfaceBrandColor,
} from '../../../../../shared/settings/interface-colors'
import type { PlainTextKey } from '../../../../locales/text-keys'
import { useTranslate } from '../../../../locales/translate'
import { rendererApplication } from '../../../../platform/application'
import { InterfaceColorInput } from './interface-color-input'

interface PresetEditorProps {
  name: string
  onNameChange: (name: string) => void
  /**
   * The colours of `mode` alone; those of the other mode are not shown here.
   */
  colors: InterfaceColors[InterfaceColorMode]
  mode: InterfaceColorMode
  /**
   * Only changes the wording of the submit button.
   */
  isNew: boolean
  onSave: () => void
}

/**
 * The order here is the order of the fields on the page. `brand` is treated apart below: it is
 * shown resolved for the mode, and it alone has a check of which colours are allowed.
 */
const FIELDS: readonly [color: keyof InterfaceColors[InterfaceColorMode], label: PlainTextKey][] = [
  ['backgroundPrimary', 'Primary Background'],
  ['backgroundSecondary', 'Secondary Background'],
  ['backgroundTertiary', 'Tertiary Background'],
  ['brand', 'Brand Color'],
]

/** The name of a preset, and the colours that the interface has now, which it will hold. */
export function PresetEditor({ name, onNameChange, colors, mode, isNew, onSave }: PresetEditorProps) {
  const t = useTranslate()
  // Merges at two levels, so that the other colours and the other mode survive. In dark mode, `{
  // brand: '#ff8800' }` replaces `dark.brand` and leaves `light` as it was. Resetting uses the
  // same path with a full set of defaults, so it too touches the present mode only.
  const change = (changed: Partial<typeof colors>) =>
    rendererApplication.settings.updateSettings(({ interfaceColors }) => ({
      interfaceColors: { ...interfaceColors, [mode]: { ...interfaceColors[mode], ...changed } },
    }))
  return (
    <form
      className="flex max-w-lg flex-col gap-3 rounded-md border border-line p-4"
      onSubmit={event => {
        // Without this the browser would send the form and load the page anew. Enter in the name
        // field also arrives here, except while the submit button is disabled for an empty name,
        // as browsers then hold the submission back.
        event.preventDefault()
        onSave()
      }}
    >
      <TextInput
        label={t('Name')}
        dir="auto"
        autoFocus
        value={name}
        onChange={event => onNameChange(event.currentTarget.value)}
      />
      <div className="grid grid-cols-[repeat(auto-fit,minmax(min(100%,11rem),1fr))] gap-3">
        {FIELDS.map(([color, label]) => (
          <InterfaceColorInput
            key={color}
            label={t(label)}
            value={color === 'brand' ? resolveInterfaceBrandColor(colors.brand, mode) : colors[color]}
            isColorAllowed={color === 'brand' ? isInterfaceBrandColorAllowed : undefined}
            onCommit={chosen => change({ [color]: chosen })}
          />
        ))}
      </div>
      <div className="flex flex-wrap gap-2">
        <Button type="submit" disabled={!name.trim()}>
          {isNew ? t('Save Preset') : t('Save')}
        </Button>
        <Button variant="default" onClick={() => change(getDefaultInterfaceColors()[mode])}>
          {t('Reset Colors')}
        </Button>
      </div>
    </form>
  )
}
