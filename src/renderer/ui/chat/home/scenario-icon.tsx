import type { ScenarioIconName } from '../../../content/scenarios/scenarios'

/** Outlines on a ground of 20 by 20. */
const SCENARIO_ICONS: Record<ScenarioIconName, string> = {
  // A page with a folded corner.
  document:
    'M11.5 2.5H6A1.5 1.5 0 0 0 4.5 4v12A1.5 1.5 0 0 0 6 17.5h8a1.5 1.5 0 0 0 1.5-1.5V6.5zv4h4M7.5 10.5h5M7.5 13.5h5',
  // Two speech bubbles.
  resume:
    'M6.5 12.5H5L2.5 15V4.5A1.5 1.5 0 0 1 4 3h8.5A1.5 1.5 0 0 1 14 4.5V6M8 7.5h8a1.5 1.5 0 0 1 1.5 1.5v8.5L15 15H8a1.5 1.5 0 0 1-1.5-1.5V9A1.5 1.5 0 0 1 8 7.5z',
  // A text cursor.
  academic: 'M6.5 3Q10 3 10 5.5V14.5Q10 17 6.5 17M13.5 3Q10 3 10 5.5M10 14.5Q10 17 13.5 17M8 10h4',
  // A list that is ticked off.
  exam: 'M3 5l1.5 1.5L7 4M3 12.5L4.5 14 7 11.5M10.5 5.5H17M10.5 13H17',
  // A window with two dots in its title bar.
  webpage:
    'M4 3.5h12A1.5 1.5 0 0 1 17.5 5v10a1.5 1.5 0 0 1-1.5 1.5H4A1.5 1.5 0 0 1 2.5 15V5A1.5 1.5 0 0 1 4 3.5zM2.5 8h15M5 5.8h.01M7.5 5.8h.01',
  // An open book.
  story: 'M10 5.5Q7 3.5 2.5 4v11.5Q7 15 10 17q3-2 7.5-1.5V4Q13 3.5 10 5.5zV17',
}

export function ScenarioIcon({ name }: { name: ScenarioIconName }) {
  return (
    <svg
      aria-hidden
      viewBox="0 0 20 20"
      className="size-5 fill-none stroke-(--parlane-brand)"
      strokeWidth={1.66667}
      strokeLinecap="round"
      strokeLinejoin="round"
    >
      <path d={SCENARIO_ICONS[name]} />
    </svg>
  )
}
