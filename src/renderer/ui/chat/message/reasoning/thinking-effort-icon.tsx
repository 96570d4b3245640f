/*
 * Draws a brain with a small badge for the thinking level at its lower corner. The badge also
 * stands alone, as in the rows of the menu.
 */
import { IconBrain, IconSlash } from '@tabler/icons-react'
import type { ReasoningControlLevel } from '../../../../../shared/models/reasoning/levels'

interface LevelIconProps {
  level: ReasoningControlLevel
  /** In pixels. */
  size: number
}

export function ThinkingEffortIcon({ level, size }: LevelIconProps) {
  // The badge is half the icon but at least 10 pixels: an icon of 18 gets 10, one of 22 gets 11.
  return (
    <span className="relative inline-flex">
      <IconBrain size={size} stroke={1.75} />
      <span className="absolute -end-1 -bottom-1 rounded-full bg-background-raised">
        <ThinkingLevelBadge level={level} size={Math.max(10, Math.round(size * 0.5))} />
      </span>
    </span>
  )
}

/**
 * Off and default are drawn before this is read, so they need no entry. Medium fills dots 0 and 1
 * and leaves dot 2 faint.
 */
const FULL_DOTS = { low: 1, medium: 2, high: 3 }

/** One to three dots; a ring where the model decides, and a stroke where it doesn't think. */
export function ThinkingLevelBadge({ level, size }: LevelIconProps) {
  if (level === 'off') return <IconSlash size={size} stroke={3} aria-hidden />
  // At size 14 a dot is 3 wide with a gap of 1, so the centres lie at 3, 7 and 11.
  const diameter = Math.max(2, Math.round(size * 0.2))
  return (
    <svg width={size} height={size} viewBox={`0 0 ${size} ${size}`} fill="currentColor" aria-hidden>
      {level === 'default' ? (
        <circle cx={size / 2} cy={size / 2} r={size / 4} fill="none" stroke="currentColor" strokeWidth={1.5} />
      ) : (
        [0, 1, 2].map(dot => (
          <circle
            key={dot}
            cx={size / 2 + (dot - 1) * (diameter + 1)}
            cy={size / 2}
            r={diameter / 2}
            opacity={dot < FULL_DOTS[level] ? 1 : 0.25}
          />
        ))
      )}
    </svg>
  )
}
