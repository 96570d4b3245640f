import { ColorPicker, ColorSwatch, Popover, TextInput } from '@mantine/core'
import { useState } from 'react'
import { useTranslate } from '../../../../locales/translate'
import { normalizeHexDraft } from '../../controls/hex-draft'

interface InterfaceColorInputProps {
  label: string
  /** "#" and six hexadecimal digits. */
  value: string
  isColorAllowed?: (color: string) => boolean
  /** Gets each new colour in lower case: when people leave the field, and where they let the picker go. */
  onCommit: (color: string) => void
}

/** A colour to write or to pick. What is no colour, or none that is allowed, gives way to the last one. */
export function InterfaceColorInput({ label, value, isColorAllowed, onCommit }: InterfaceColorInputProps) {
  const t = useTranslate()
  const [draft, setDraft] = useState<string>()
  const [isOpen, setOpen] = useState(false)
  const shown = draft ?? value

  const commit = (candidate: string) => {
    setDraft(undefined)
    const color = candidate.toLowerCase()
    const isColor = /^#[0-9a-f]{6}$/.test(color) && (isColorAllowed?.(color) ?? true)
    if (isColor && color !== value.toLowerCase()) onCommit(color)
  }
  return (
    <Popover opened={isOpen} onChange={setOpen} position="bottom-start" withRoles={false} trapFocus={false}>
      <Popover.Target>
        <TextInput
          label={label}
          dir="ltr"
          spellCheck={false}
          // For the dialog around it, which Escape would close at the same time.
          data-mantine-stop-propagation={isOpen || undefined}
          autoComplete="off"
          leftSection={<ColorSwatch color={/^#[0-9a-f]{6}$/i.test(shown) ? shown : value} size={18} />}
          value={shown}
          onFocus={() => setOpen(true)}
          onClick={() => setOpen(true)}
          onChange={event => setDraft(normalizeHexDraft(event.currentTarget.value))}
          onBlur={() => {
            setOpen(false)
            commit(shown)
          }}
          onKeyDown={event => {
            if (event.key === 'Escape') setOpen(false)
            if (event.key !== 'Enter') return
            event.preventDefault() // which would send the form around it
            commit(shown)
          }}
        />
      </Popover.Target>
      {/* The field keeps the focus, so that a click here doesn't leave it. */}
      <Popover.Dropdown onMouseDown={event => event.preventDefault()} p="xs">
        <ColorPicker
          focusable={false}
          saturationLabel={t('Saturation')}
          hueLabel={t('Hue')}
          value={shown}
          onChange={setDraft}
          onChangeEnd={commit}
        />
      </Popover.Dropdown>
    </Popover>
  )
}
