/*
 * Lays out scenarios as a grid of buttons and passes the whole scenario to `onSelect` when one is
 * clicked. The columns and the layout of a card follow the width of the surrounding container, not
 * of the window.
 */
import type { Scenario } from '../../../content/scenarios/scenarios'
import { useTranslate } from '../../../locales/translate'
import { ScenarioIcon } from './scenario-icon'

interface ScenarioCardGridProps {
  scenarios: readonly Scenario[]
  onSelect: (scenario: Scenario) => void
}

export function ScenarioCardGrid({ scenarios, onSelect }: ScenarioCardGridProps) {
  const t = useTranslate()
  return (
    <ul className="grid grid-cols-2 gap-3 @max-lg:gap-2 @3xl:grid-cols-3">
      {scenarios.map(scenario => {
        // Translated once and used twice, for the visible text and for the accessible label. The
        // label keeps the description available where a narrow container hides it or two lines cut
        // it short.
        const [label, value] = [t(scenario.titleKey), t(scenario.descriptionKey)]
        return (
          <li key={scenario.id}>
            <button
              type="button"
              aria-label={t('{{label}}: {{value}}', { label, value })}
              className="flex h-full w-full items-start gap-3 rounded-lg border border-line-button bg-background-raised p-4 text-start transition-shadow hover:shadow-md @max-lg:flex-col @max-lg:gap-2 @max-lg:p-3"
              onClick={() => onSelect(scenario)}
            >
              <span className="shrink-0 rounded-md bg-wash-brand p-2.5 @max-lg:p-2">
                <ScenarioIcon name={scenario.icon} />
              </span>
              <span className="flex min-w-0 flex-col gap-0.5">
                <span className="line-clamp-2 font-semibold hyphens-auto">{label}</span>
                <span className="line-clamp-2 text-tint-secondary @max-lg:hidden">{value}</span>
              </span>
            </button>
          </li>
        )
      })}
    </ul>
  )
}
