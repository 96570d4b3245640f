import { Mark } from '../mark'

interface InfoRowProps {
  label: string
  values: readonly string[]
  /** In the place of values. */
  empty?: string
  /** Many values scroll, also with the keyboard, so that they don't push away what comes below. */
  scrolls?: boolean
}

const MOST_WITHOUT_SCROLLING = 10

export function InfoRow({ label, values, empty = 'None', scrolls = false }: InfoRowProps) {
  const isLong = scrolls && values.length > MOST_WITHOUT_SCROLLING
  return (
    <div className="flex flex-col gap-1">
      <span className="text-xs font-bold text-tint-tertiary">{label}</span>
      {values.length === 0 ? (
        <span className="text-xs text-tint-tertiary">{empty}</span>
      ) : (
        <ul
          tabIndex={isLong ? 0 : undefined}
          className={`flex flex-wrap gap-1 ${isLong ? 'h-[86px] overflow-y-auto' : ''}`}
        >
          {values.map(value => (
            <li key={value} className="max-w-[min(100%,260px)]">
              <Mark tone="gray">{value}</Mark>
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}
