/*
 * Lets people pick one value from grouped choices, drawn as a Mantine menu or, on a small screen,
 * as a bottom sheet. Both forms share one opened state, the same sections and the same test for
 * the chosen entry. A pick goes to the caller with the id of its section, and the caller passes
 * the new value back in; the choice itself is not kept here.
 */
import { Menu } from '@mantine/core'
import { IconCheck } from '@tabler/icons-react'
import { cloneElement, Fragment, type ReactElement, type ReactNode, useState } from 'react'
import { BottomSheet } from '../../render/components/bottom-sheet'
import { useCloseUnderDialogs } from '../../render/components/open-dialogs'
import { useIsSmallScreen } from '../../render/theme/screen-size'

interface Choice {
  /**
   * Serves as the React key, so it has to be unique within its section, though another section may
   * repeat it.
   */
  value: string
  label: string
  icon?: ReactNode
}

interface ChoiceSection {
  heading?: ReactNode
  /** Tells sections apart. */
  id: string
  choices: readonly Choice[]
}

interface ChoiceMenuProps {
  /** Heads the sheet. */
  title: string
  sections: readonly ChoiceSection[]
  /**
   * While this is undefined no entry is marked, since each choice has a string value.
   */
  value: string | undefined
  /** Where the chosen one stands, as others may have the same value. */
  chosenSection?: string
  onChoose: (value: string, sectionId: string) => void
  /** In pixels. */
  width?: number
  /** Stands where there is nothing to choose. */
  empty?: ReactNode
  /** The button that opens it. */
  children: ReactElement<{ onClick?: () => void }>
}

/** One choice of several: a list above the button, on a small screen a sheet from below. */
export function ChoiceMenu(props: ChoiceMenuProps) {
  // Without a chosenSection the first section counts as the chosen one. With no sections this is
  // undefined, which does no harm, as there is then no choice to compare.
  const { title, sections, value, chosenSection = sections[0]?.id, onChoose, width, empty, children } = props
  const isSmall = useIsSmallScreen()
  const [opened, setOpened] = useState(false)
  // Applies to the list alone: on a small screen the condition is false, so an open sheet is not
  // closed this way.
  useCloseUnderDialogs(opened && !isSmall, () => setOpened(false))
  const isEmpty = sections.length === 0
  // Both parts must match. If sections 'a' and 'b' both offer 'x' and chosenSection is 'b', the
  // entry in 'b' gets the check mark and the one in 'a' does not.
  const isChosen = (choice: Choice, section: string) => section === chosenSection && choice.value === value
  if (isSmall) {
    // The clone's onClick replaces one that the button already has, so the caller's button must
    // pass onClick on to its element.
    return (
      <>
        {cloneElement(children, { onClick: () => setOpened(true) })}
        <BottomSheet opened={opened} onClose={() => setOpened(false)} title={title}>
          {isEmpty && empty}
          {sections.map(({ id, heading, choices }) => (
            <div key={id} className="flex flex-col border-line not-first:mt-2 not-first:border-t not-first:pt-2">
              {heading && <div className="px-3 py-1.5 text-tint-tertiary">{heading}</div>}
              {choices.map(choice => (
                <button
                  key={choice.value}
                  type="button"
                  aria-current={isChosen(choice, id) || undefined}
                  className="flex min-h-11 items-center gap-2.5 rounded-md px-3 text-start -outline-offset-2 hover:bg-background-hover aria-[current]:bg-background-selected aria-[current]:font-medium"
                  onClick={() => {
                    // The sheet has to be closed by hand after a pick; in the menu below
                    // closeMenuOnClick does that.
                    onChoose(choice.value, id)
                    setOpened(false)
                  }}
                >
                  {choice.icon}
                  <span className="min-w-0 flex-1 wrap-anywhere">{choice.label}</span>
                  {isChosen(choice, id) && <IconCheck size={18} className="text-tint-brand" aria-hidden />}
                </button>
              ))}
            </div>
          ))}
        </BottomSheet>
      </>
    )
  }
  // Mantine opens and closes this form itself and reports it through onChange, so the button gets
  // no onClick from here.
  return (
    <Menu opened={opened} onChange={setOpened} position="top-start" width={width}>
      <Menu.Target>{children}</Menu.Target>
      <Menu.Dropdown className="max-h-[min(400px,70dvh)] overflow-y-auto" aria-label={title}>
        {isEmpty && empty}
        {sections.map(({ id, heading, choices }) => (
          <Fragment key={id}>
            {heading && <Menu.Label>{heading}</Menu.Label>}
            {choices.map(choice => (
              <Menu.RadioItem
                key={choice.value}
                value={choice.value}
                checked={isChosen(choice, id)}
                checkIcon={<IconCheck size={16} className="text-tint-brand" />}
                closeMenuOnClick
                onChange={() => onChoose(choice.value, id)}
              >
                <span className="flex items-center gap-2">
                  {choice.icon}
                  <span className="min-w-0 wrap-anywhere">{choice.label}</span>
                </span>
              </Menu.RadioItem>
            ))}
          </Fragment>
        ))}
      </Menu.Dropdown>
    </Menu>
  )
}
