/*
 * Shows the built-in colour presets and people's own as buttons, and opens an editor to add or
 * change an own one. The colours being edited are the interface's present ones in the settings, so
 * choosing a preset or changing a field shows at once, and saving copies those colours into the
 * preset. Only the name and id of what is being edited are held here, in `edited`. `isEditing` is
 * separate from it: a new preset can be open in the editor without the editing mode.
 */
import { ActionIcon, Button } from '@mantine/core'
import { IconPlus, IconX } from '@tabler/icons-react'
import { isEqual } from 'es-toolkit'
import { useState } from 'react'
import {
  INTERFACE_COLOR_PRESETS,
  type InterfaceColorPreset,
  resolveInterfaceBrandColors,
} from '../../../../../shared/settings/interface-colors'
import { useTranslate } from '../../../../locales/translate'
import { rendererApplication } from '../../../../platform/application'
import { useSettingsStore } from '../../../../platform/settings/current-settings'
import { useUIStore } from '../../../../platform/ui-state/ui-store'
import { PresetButton } from './preset-button'
import { PresetEditor } from './preset-editor'

/** What the editor is open for: a preset of people's own, or one that is not stored yet. */
type Edited = { name: string; id?: string }

/** The colours of the interface: ready ones, and people's own. */
export function ColorPresets() {
  const t = useTranslate()
  // Decides which of the two colour sets the buttons show and the editor changes.
  const mode = useUIStore(ui => ui.realTheme)
  const colors = useSettingsStore(settings => settings.interfaceColors)
  // Their count gives a new preset its proposed name: with two stored, it is "Custom Preset 3".
  // Names need not be unique, as presets are told apart by id.
  const own = useSettingsStore(settings => settings.interfaceColorPresets)
  const [isEditing, setEditing] = useState(false)
  const [edited, setEdited] = useState<Edited>()
  // No `id` means the preset is not stored yet. The button for a new one is hidden meanwhile.
  const isNew = edited !== undefined && edited.id === undefined
  const { settings } = rendererApplication

  // Replaces the colours of both modes, not just of the one on show. The parameter `colors` hides
  // the outer one here: these are the preset's.
  const choose = ({ id, label, colors }: InterfaceColorPreset, isOwn: boolean) => {
    settings.updateSettings({ interfaceColors: resolveInterfaceBrandColors(colors) })
    // Must go along with the change of colours: the editor saves whatever the interface has, so
    // name, id and colours have to belong to the same preset.
    if (isEditing && isOwn) setEdited({ id, name: label })
  }
  const remove = (id: string) => {
    // Filters the list that the updater is given rather than `own`, which is as old as the last
    // render.
    settings.updateSettings(({ interfaceColorPresets }) => ({
      interfaceColorPresets: interfaceColorPresets.filter(p => p.id !== id),
    }))
    // Otherwise the editor would stay open for an id that no longer exists, and `save` would find
    // nothing to replace.
    if (edited?.id === id) setEdited(undefined)
  }
  // Serves both the editor's form and the end of the editing mode. With no editor open it does
  // nothing, which lets `toggleEditing` call it without asking.
  const save = () => {
    const label = edited?.name.trim()
    // A name of spaces alone is empty once trimmed and is not saved. The editor then stays open.
    if (!edited || !label) return
    // Takes the colours and the list from the same state of the settings, so a colour committed
    // just before is included.
    settings.updateSettings(({ interfaceColors, interfaceColorPresets: presets }) => {
      // The whole preset is built anew, with the colours of both modes. An edited one keeps its
      // id, a new one gets a random one.
      const preset = {
        id: edited.id ?? crypto.randomUUID(),
        label,
        colors: resolveInterfaceBrandColors(interfaceColors),
      }
      // An edited preset keeps its place in the list, and a new one goes to the end.
      return {
        interfaceColorPresets: edited.id ? presets.map(p => (p.id === edited.id ? preset : p)) : [...presets, preset],
      }
    })
    setEdited(undefined)
  }
  const toggleEditing = () => {
    // Leaving the mode stores what the editor holds, while entering it drops a new preset that was
    // not saved.
    if (isEditing) save()
    else setEdited(undefined)
    setEditing(!isEditing)
  }
  // `isChosen` compares the colours of both modes by value, after resolving the preset's as
  // `choose` does before it stores them. One changed colour in either mode is enough to unmark the
  // preset.
  const looks = (preset: InterfaceColorPreset) => ({
    preset,
    mode,
    page: colors[mode].backgroundPrimary,
    isChosen: isEqual(resolveInterfaceBrandColors(preset.colors), colors),
  })
  return (
    <section className="flex flex-col gap-3" aria-label={t('Color Presets')}>
      <div className="flex items-center gap-2">
        <h4 className="font-semibold">{t('Color Presets')}</h4>
        <Button
          size="compact-sm"
          variant="subtle"
          disabled={isEditing && edited && !edited.name.trim()}
          onClick={toggleEditing}
        >
          {isEditing ? t('Save') : t('Edit')}
        </Button>
      </div>
      <ul className="flex flex-wrap items-center gap-2">
        {INTERFACE_COLOR_PRESETS.map(preset => (
          <li key={preset.id} className="max-w-full">
            <PresetButton {...looks(preset)} label={t.any(preset.label)} onClick={() => choose(preset, false)} />
          </li>
        ))}
        {own.map(preset => (
          <li key={preset.id} className="flex max-w-full items-center">
            <PresetButton {...looks(preset)} label={preset.label} onClick={() => choose(preset, true)} />
            {isEditing && (
              <ActionIcon
                size="sm"
                aria-label={t('{{label}}: {{value}}', { label: t('Delete'), value: preset.label })}
                onClick={() => remove(preset.id)}
              >
                <IconX size={14} />
              </ActionIcon>
            )}
          </li>
        ))}
        {!isNew && (
          <li>
            <ActionIcon
              variant="default"
              radius="xl"
              aria-label={t('New Preset')}
              onClick={() => setEdited({ name: t('Custom Preset {{number}}', { number: own.length + 1 }) })}
            >
              <IconPlus size={16} />
            </ActionIcon>
          </li>
        )}
      </ul>
      {edited && (
        <PresetEditor
          key={edited.id}
          name={edited.name}
          onNameChange={name => setEdited({ ...edited, name })}
          colors={colors[mode]}
          mode={mode}
          isNew={isNew}
          onSave={save}
        />
      )}
    </section>
  )
}
