/*
 * Drives the palette in a real browser by keyboard and mouse, and checks what is chosen, focused
 * and shown. `Cities` plays the caller: it holds the search text, filters the rows and lengthens
 * its list when asked, as the palette leaves all of that to whoever opens it. Within a test the
 * steps build on one another, so the text typed and the calls counted carry over from one step to
 * the next.
 */
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { atRest, findAccessibilityFaults, showOnPage } from '../theme/test-page'
import { Palette, PaletteRow, PaletteSection } from './palette'

const cities = ['Amsterdam', 'Bergen', 'Cádiz', 'Dresden']

/** Every row that is chosen says so, "More" adds rows, and the last city is never there yet. */
function Cities({ onChoose, count = 0 }: { onChoose: (name: string) => void; count?: number }) {
  const [opened, setOpened] = useState(true)
  // Kept outside the palette's content, so that the text outlasts closing and is there when the
  // palette opens again.
  const [search, setSearch] = useState('')
  // 0 means a list that never grows. From 1 it goes to 21, 41 and 61, where the handler is
  // withdrawn because 61 is no longer below 60.
  const [more, setMore] = useState(count)
  // Only the names are lowered, so the tests type small letters. An empty search finds every city.
  const found = cities.filter(name => name.toLowerCase().includes(search))
  return (
    <main>
      <button type="button" onClick={() => setOpened(true)}>
        Travel
      </button>
      <Palette
        opened={opened}
        onClose={() => setOpened(false)}
        label="Travel"
        placeholder="Where to?"
        search={search}
        onSearchChange={setSearch}
        emptyText="No such place"
        onEndInSight={more && more < 60 ? () => setMore(more + 20) : undefined}
      >
        <PaletteSection title="Hints">
          {search && found.length > 0 && <PaletteRow id="hint" label="Pack" />}
        </PaletteSection>
        <PaletteSection title="Cities">
          {found.map(name => (
            <PaletteRow
              key={name}
              id={name}
              label={name}
              description={`Long words about ${name} `.repeat(20)}
              right="4 h"
              isBusy={name === 'Dresden'}
              onChoose={() => onChoose(name)}
            />
          ))}
          {Array.from({ length: more }, (_, index) => `Village ${index}`).map(name => (
            <PaletteRow key={name} id={name} label={name} />
          ))}
        </PaletteSection>
      </Palette>
    </main>
  )
}

const field = page.getByRole('combobox', { name: 'Travel' })
/**
 * The whole text of the row, with description and right end. Rows of `Cities` are therefore
 * compared with `toContain`, and bare rows with `toBe`.
 */
const chosenRow = () => document.querySelector('[role=option][aria-selected=true]')?.textContent

test.each([
  { width: 1000, colorScheme: 'light', dir: 'ltr' },
  { width: 280, colorScheme: 'dark', dir: 'rtl' },
] as const)(
  'people type, go to a row and choose it, passing over what only tells something ($width wide)',
  async form => {
    await page.viewport(form.width, 700)
    const choose = vi.fn()
    showOnPage(<Cities onChoose={choose} />, form)
    await expect.element(field).toHaveFocus()
    expect(await findAccessibilityFaults()).toEqual([])
    // The first row, Amsterdam, is chosen from the start, so one step down leads to Bergen.
    await userEvent.keyboard('{ArrowDown}{Enter}')
    expect(choose).toHaveBeenLastCalledWith('Bergen')

    await userEvent.keyboard('r')
    // Three cities have an "r", and the hint above them is the fourth option. It has no
    // `onChoose`, so the choice falls on Amsterdam below it.
    await expect.element(page.getByRole('option')).toHaveLength(4)
    await expect.poll(chosenRow).toContain('Amsterdam')
    // Down to Bergen and Dresden, then up to Bergen and Amsterdam. The third step up finds only
    // the hint, which can't be chosen, and stays at Amsterdam.
    await userEvent.keyboard('{ArrowDown}{ArrowDown}{ArrowUp}{ArrowUp}{ArrowUp}{Enter}')
    expect(choose).toHaveBeenLastCalledWith('Amsterdam')

    // One that is busy keeps its place under the arrow keys, and can't be chosen meanwhile.
    await userEvent.keyboard('{End}{Enter}')
    expect(chosenRow()).toContain('Dresden')
    // The count stays at two, for Bergen and Amsterdam: neither Enter nor a click gets through to
    // a busy row. The click must also leave the focus in the field, or the next letter would be
    // lost.
    await page.getByText('Dresden', { exact: true }).click()
    expect(choose).toHaveBeenCalledTimes(2)

    // The search is now "rx", which no city contains. Both sections are empty, so their headings
    // go as well.
    await userEvent.keyboard('x')
    await expect.element(page.getByText('No such place')).toBeVisible()
    await expect.element(page.getByText('Cities')).not.toBeInTheDocument()
    expect(await findAccessibilityFaults()).toEqual([])
    const list = page.getByRole('listbox').element()
    expect(list.scrollWidth).toBe(list.clientWidth)
    await userEvent.keyboard('{Escape}')
    await expect.element(field).not.toBeInTheDocument()

    // What was typed last is there again, and the next letter takes its place.
    await page.getByRole('button', { name: 'Travel' }).click()
    await expect.element(field).toHaveValue('rx')
    await atRest()
    // The field selects its text when it gets the focus, so this gives "c" and not "rxc".
    await userEvent.keyboard('c')
    await expect.element(field).toHaveValue('c')
  },
)

test('a list grows until it is full, and then whenever its end comes in sight, below a field that stays', async () => {
  await page.viewport(1000, 700)
  showOnPage(<Cities onChoose={() => {}} count={1} />)
  await atRest()
  const { top } = field.element().getBoundingClientRect()
  const rows = page.getByRole('option')
  // Four cities and one village leave the end in sight, so 20 more villages come without any
  // scrolling: 4 + 21 rows.
  await expect.element(rows).toHaveLength(25)
  const list = page.getByRole('listbox').element()
  // Still too far from the end to ask for more rows.
  list.scrollTop = 200
  await atRest()
  expect(rows.elements()).toHaveLength(25)
  list.scrollTop = list.scrollHeight
  // Reaching the end asks once more: 4 + 41 rows.
  await expect.element(rows).toHaveLength(45)
  expect(field.element().getBoundingClientRect().top).toBe(top)
})

// The search stays "r" throughout, so only the change of rows can move the choice.
test('Enter chooses the first row, whichever have gone and come late', async () => {
  const choose = vi.fn()
  const find = (names: string[]) => (
    <Palette
      opened
      onClose={() => {}}
      label="Travel"
      placeholder="Where to?"
      search="r"
      onSearchChange={() => {}}
      emptyText="No such place"
    >
      {names.map(name => (
        <PaletteRow key={name} id={name} label={name} onChoose={() => choose(name)} />
      ))}
    </Palette>
  )
  const { draw } = showOnPage(find(cities))
  await expect.poll(chosenRow).toBe('Amsterdam')
  draw(find(['Bergen']))
  await expect.poll(chosenRow).toBe('Bergen')
  // With no row left the choice is empty, and the rows that come next must get a new one.
  draw(find([]))
  await expect.element(page.getByText('No such place')).toBeVisible()
  draw(find(['Porto', 'Prague']))
  await expect.poll(chosenRow).toBe('Porto')
  await userEvent.keyboard('{Enter}')
  expect(choose).toHaveBeenLastCalledWith('Porto')
})
