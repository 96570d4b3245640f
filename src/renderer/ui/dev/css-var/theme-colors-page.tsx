/*
 * Draws a sheet for judging the theme's colours by eye: a section per colour with a button in each
 * variant, then a row of icon buttons in the primary colour alone. Two lists drive it all, so a
 * new colour or variant needs only an entry there.
 */
import { ActionIcon, Button } from '@mantine/core'
import { IconPalette } from '@tabler/icons-react'
import { ScalableIcon } from '../../render/icons/scalable-icon'
import { DevHeading } from '../dev-heading'

/**
 * The prefix makes the name that is both the section's heading and the button's color, as in
 * 'parlane-brand'.
 */
const COLORS = ['brand', 'success', 'error', 'warning', 'gray', 'primary', 'secondary', 'tertiary'].map(
  name => `parlane-${name}`,
)
/**
 * Written as labels; in lower case they are Mantine's variant names, so 'Filled' is shown and
 * 'filled' is passed on.
 */
const VARIANTS = ['Filled', 'Light', 'Outline', 'Subtle', 'Transparent', 'White']

/** Every colour of the theme on every kind of button. */
export const ThemeColorsPage = () => (
  <>
    <DevHeading title="CSS Variables Preview" />
    {COLORS.map(color => (
      <section key={color} className="flex flex-col gap-2">
        <h2 className="text-base font-semibold">{color}</h2>
        <div className="flex flex-wrap items-center gap-4">
          {VARIANTS.map(label => (
            <Button key={label} color={color} variant={label.toLowerCase()}>
              {label}
            </Button>
          ))}
        </div>
      </section>
    ))}
    <div className="flex flex-wrap gap-5">
      {VARIANTS.map(label => (
        <ActionIcon
          key={label}
          size={44}
          radius={0}
          color="parlane-primary"
          variant={label.toLowerCase()}
          aria-label={`${label} icon`}
        >
          <ScalableIcon icon={IconPalette} size={16} stroke={1.5} />
        </ActionIcon>
      ))}
    </div>
  </>
)
