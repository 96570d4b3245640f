import { Switch } from '@mantine/core'
import { IconAdjustmentsHorizontal } from '@tabler/icons-react'
import { Mark } from './mark'

export interface RuntimeControl {
  id: string
  label: string
  description: string
  checked: boolean
  onChange: (checked: boolean) => void
}

export function DevControlsPanel({ controls }: { controls: readonly RuntimeControl[] }) {
  if (controls.length === 0) return null
  const activeCount = controls.filter(({ checked }) => checked).length
  return (
    <section className="flex flex-col gap-4 rounded-md border border-line p-4">
      <header className="flex flex-wrap items-center gap-3">
        <span className="grid size-9 shrink-0 place-content-center rounded-md bg-wash-brand text-tint-brand">
          <IconAdjustmentsHorizontal size={18} aria-hidden />
        </span>
        <div className="min-w-0 flex-1 basis-48">
          <h2 className="text-base font-semibold">Runtime Controls</h2>
          <p className="text-pretty text-tint-tertiary">
            Persistent local toggles for testing app flows without changing production defaults.
          </p>
        </div>
        <Mark tone={activeCount > 0 ? 'strong' : 'gray'}>{activeCount} active</Mark>
      </header>
      <ul className="grid grid-cols-1 gap-3 sm:grid-cols-2">
        {controls.map(control => (
          <ControlCard key={control.id} {...control} />
        ))}
      </ul>
    </section>
  )
}

function ControlCard({ label, description, checked, onChange }: RuntimeControl) {
  return (
    <li className="flex items-center gap-3 rounded-md border border-line p-3">
      <div className="min-w-0 flex-1">
        <div className="flex items-center gap-2">
          <span className="truncate font-semibold">{label}</span>
          <Mark tone={checked ? 'brand' : 'outline'}>{checked ? 'On' : 'Off'}</Mark>
        </div>
        <p className="text-xs text-pretty text-tint-tertiary">{description}</p>
      </div>
      <Switch checked={checked} aria-label={label} onChange={event => onChange(event.currentTarget.checked)} />
    </li>
  )
}
