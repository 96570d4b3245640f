import { Button } from '@mantine/core'
import { IconCode, IconExternalLink, IconEye } from '@tabler/icons-react'
import { useState } from 'react'
import {
  getForceShowNewUserScenarioCardsFlag,
  getShowGuideDevButtonsFlag,
  setForceShowNewUserScenarioCardsFlag,
  setShowGuideDevButtonsFlag,
} from '../../dev/dev-tools-flags'
import { navigate } from '../../platform/ui-state/navigation'
import { DevControlsPanel } from './dev-controls-panel'
import { DevHeading } from './dev-heading'
import { devPages } from './dev-pages'
import { Mark } from './mark'

/** Where developers find their tools and switches. */
export function DevIndexPage() {
  const guideButtons = useFlag(getShowGuideDevButtonsFlag, setShowGuideDevButtonsFlag)
  const scenarioCards = useFlag(getForceShowNewUserScenarioCardsFlag, setForceShowNewUserScenarioCardsFlag)
  return (
    <>
      <DevHeading
        title="Dev Tools"
        description="Component previews and development tools. These are available when running in development mode or when the dev tools override is enabled."
      >
        <Mark>Development Mode</Mark>
      </DevHeading>
      <DevControlsPanel
        controls={[
          {
            id: 'guide-dev-buttons',
            label: 'Guide dev buttons',
            description: 'Show guide debug actions on the Getting Started page.',
            ...guideButtons,
          },
          {
            id: 'new-user-scenario-cards',
            label: 'New user scenario cards',
            description: 'Force the New Chat page to show onboarding scenario cards.',
            ...scenarioCards,
          },
        ]}
      />
      <section className="flex flex-col gap-4 rounded-md border border-line p-4">
        <h2 className="flex items-center gap-2 text-base font-semibold">
          <IconEye size={20} aria-hidden /> Component Previews
        </h2>
        {devPages.length === 0 && (
          <p className="py-6 text-center text-tint-tertiary">No component previews available yet</p>
        )}
        <ul className="flex flex-col gap-3">
          {devPages.map(({ path, name, description, tags }) => (
            <li key={path} className="flex flex-wrap items-center gap-3 rounded-md border border-line p-3">
              <div className="min-w-0 flex-1 basis-60">
                <div className="flex flex-wrap items-center gap-2">
                  <h3 className="font-semibold">{name}</h3>
                  {tags.map(tag => (
                    <Mark key={tag}>{tag}</Mark>
                  ))}
                </div>
                <p className="text-pretty text-tint-tertiary">{description}</p>
              </div>
              <Button
                size="compact-sm"
                variant="light"
                rightSection={<IconExternalLink size={14} />}
                aria-label={`Open Preview: ${name}`}
                onClick={() => navigate(path)}
              >
                Open Preview
              </Button>
            </li>
          ))}
        </ul>
      </section>
      <section className="flex flex-col gap-1 rounded-md bg-wash-brand p-4">
        <h2 className="flex items-center gap-2 pb-1 text-base font-semibold">
          <IconCode size={18} aria-hidden /> How to Add New Previews
        </h2>
        <ol className="flex list-inside list-decimal flex-col gap-1">
          <li>
            Create a preview component in <code>/src/renderer/ui/dev/[component-name]</code>
          </li>
          <li>
            Add the page info to the <code>devPages</code> array in <code>/src/renderer/ui/dev/dev-pages.ts</code>
          </li>
          <li>The preview will automatically appear in this list, with a route of its own</li>
        </ol>
      </section>
      <p className="rounded-md bg-wash-warning p-4 text-pretty">
        <span aria-hidden>⚠️</span> <span className="font-medium">Note:</span> These dev tools are hidden in production
        builds unless <code>FORCE_ENABLE_DEV_PAGES</code> in <code>src/renderer/dev/dev-tools-config.ts</code> is set to{' '}
        <code>true</code>.
      </p>
    </>
  )
}

function useFlag(read: () => boolean, write: (enabled: boolean) => void) {
  const [checked, setChecked] = useState(read)
  const onChange = (enabled: boolean) => {
    write(enabled)
    setChecked(enabled)
  }
  return { checked, onChange }
}
