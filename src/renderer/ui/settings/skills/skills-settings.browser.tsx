/*
 * Drives the whole settings page for skills in a browser, with platform calls and the marketplace
 * search replaced by mocks. The mocks share one variable that plays the disk: installing and
 * deleting assign it anew, and discovery reads it, so a click travels through the app and back
 * into the list. Everything is set up afresh before each test. Several tests hold an answer back
 * to fix the order in which things finish.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { DiscoveredSkill, SkillInstallResult, SkillSource } from '../../../../shared/skills/skills'
import type { MarketplaceSkill } from '../../../agent/skills/search-marketplace'
import { createTestApplication } from '../../../application/test-application'
import { rendererApplication, setRendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import { uiStore } from '../../../platform/ui-state/ui-store'
import { registerSharedDialogs } from '../../render/components/dialogs/register-shared-dialogs'
import { atRest, findAccessibilityFaults, showOnPage } from '../../render/theme/test-page'
import { SkillsSettings } from './skills-settings'

/**
 * vi.mock is lifted above the imports, so what its factory uses has to be lifted as well. An
 * ordinary constant would not be set yet.
 */
const search = vi.hoisted(() => vi.fn<(text: string, limit: number) => Promise<MarketplaceSkill[]>>())
vi.mock('../../../agent/skills/search-marketplace', () => ({ searchMarketplace: search }))
registerSharedDialogs()

/** What lies on this machine. */
let skills: DiscoveredSkill[]

/**
 * The name also makes the path, which is the key of the list item, so names within one test must
 * differ.
 */
const skill = (name: string, source?: SkillSource, isBuiltin = false): DiscoveredSkill => ({
  name,
  description: `All about ${name}, at length. `.repeat(5),
  path: `/${name}`,
  isBuiltin,
  source,
})
/**
 * Takes the place of a skill with the same name. It assigns a new array and changes none, so a
 * list that a test has kept from earlier stays as it was.
 */
async function add(name: string, repo: string): Promise<SkillInstallResult> {
  skills = [...skills.filter(other => other.name !== name), skill(name, { type: 'marketplace', repo })]
  return { success: true, skillName: name }
}

const install = vi.spyOn(platform, 'installMarketplaceSkill')

beforeEach(async () => {
  skills = [
    skill('loftwell', { type: 'builtin' }, true),
    skill('pdf', { type: 'github', repo: 'ann/PDF-tools' }),
    skill('mine'),
    skill('charts', { type: 'claude-code' }),
  ]
  // Reads the variable at each call, so a later discovery sees what was installed or deleted
  // since.
  vi.spyOn(platform, 'discoverSkills').mockImplementation(async () => skills)
  vi.spyOn(platform, 'findGoneSkills').mockImplementation(async names =>
    names.filter(name => !skills.some(skill => skill.name === name)),
  )
  vi.spyOn(platform, 'deleteSkill').mockImplementation(async name => {
    skills = skills.filter(skill => skill.name !== name)
    return { success: true }
  })
  // Resetting drops counted calls and unused single answers from the test before, so the usual
  // answer has to be given again.
  install.mockReset().mockImplementation(({ name, source }) => add(name, source))
  search.mockReset().mockResolvedValue([])
  // One test narrows the page to 280, and the next must not inherit that.
  await page.viewport(1000, 800)
  // Must come before bootstrap, which runs on the application set here.
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
})

/**
 * Takes its parameters from showOnPage, all but the first, so the two cannot drift apart.
 */
function show(...appearance: Parameters<typeof showOnPage> extends [unknown, ...infer Rest] ? Rest : never) {
  showOnPage(
    <main className="h-dvh overflow-y-auto">
      <SkillsSettings />
    </main>,
    ...appearance,
  )
}

const enabled = () => rendererApplication.settings.getSettings().skills.enabledSkillNames
/**
 * Searching by role passes over hidden elements. Cards that are not found stay in the page but
 * hidden, so this gives the names people can see, in the order of the groups.
 */
const names = () =>
  page
    .getByRole('heading', { level: 4 })
    .elements()
    .map(heading => heading.textContent)
const notices = () => uiStore.getState().toasts.map(({ content }) => content)
/**
 * Without exact, a name would also match as a part of a longer one.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })

test.each([{ width: 1000 }, { width: 280, colorScheme: 'dark', dir: 'rtl' }] as const)(
  'people find, switch and delete their skills ($width wide)',
  async ({ width, ...appearance }) => {
    await page.viewport(width, 800)
    show(appearance)
    // Built-in comes first, then installed, then Claude Code. "mine" has no source and so stands
    // among the installed ones.
    await expect.poll(names).toEqual(['loftwell', 'pdf', 'mine', 'charts'])
    expect(await findAccessibilityFaults()).toEqual([])
    const main = page.getByRole('main').element()
    // Equal widths mean that nothing sticks out sideways, which is hardest to keep at 280.
    expect(main.scrollWidth).toBe(main.clientWidth)

    const field = page.getByRole('textbox', { name: 'Search skills...' })
    // The spaces must be trimmed and the capitals ignored. The match is in the repository
    // "ann/PDF-tools", as the name is only "pdf".
    await field.fill(' PDF-TOOLS ')
    await expect.poll(names).toEqual(['pdf'])
    await field.fill('xyz')
    await expect.element(page.getByText('No skills match "xyz"')).toBeVisible()
    await button('Clear').click()

    await page.getByRole('switch', { name: 'pdf' }).click({ force: true })
    // Only "pdf" was clicked; "loftwell" is on from the start.
    expect(enabled()).toEqual(['loftwell', 'pdf'])
    await button('More: pdf').click()
    // The first press mounts the menu closed and an effect opens it, so Escape must not come
    // before that.
    await atRest()
    await userEvent.keyboard('{Escape}')
    await expect.element(button('More: pdf')).toHaveFocus()
    await button('More: pdf').click()
    await page.getByText('Delete', { exact: true }).click()
    await page.getByText('Confirm Delete?').click()
    await expect.poll(names).toEqual(['loftwell', 'mine', 'charts'])
    // The name leaves the settings together with the skill.
    expect(enabled()).toEqual(['loftwell'])
  },
)

test('a look around that began before an install leaves the new skill switched on', async () => {
  show()
  await expect.poll(names).toHaveLength(4)
  const before = skills
  let answer = (_: DiscoveredSkill[]) => {}
  // Only the next discovery waits for answer. Later ones use the usual mock again and can overtake
  // it.
  vi.mocked(platform.discoverSkills).mockImplementationOnce(() => new Promise(resolve => (answer = resolve)))
  await button('Refresh').click()
  await button('Add Skills').click()
  await page.getByRole('option', { name: 'Web Design Guidelines' }).click()
  await expect.poll(names).toContain('web-design-guidelines')
  // The four old skills now arrive after the newer list. They must neither remove the new card nor
  // make its name count as gone and be switched off.
  answer(before)
  await atRest()
  expect(names()).toContain('web-design-guidelines')
  expect(enabled()).toContain('web-design-guidelines')
})

test('the marketplace is asked when people pause, and again for what lies further down', async () => {
  // There are 37 in all. A limit of 20 gives 20, a full answer, so more may follow; a limit of 40
  // gives 37, which is short of it and ends the list.
  search.mockImplementation(async (_, limit) =>
    Array.from({ length: Math.min(limit, 37) }, (_, index) => ({ name: `tide-${index}`, source: 'ann/sea' })),
  )
  show()
  await button('Add Skills').click()
  const field = page.getByRole('combobox', { name: 'Add Skills' })
  await field.fill('t')
  await expect.element(page.getByText('Type at least 2 characters')).toBeVisible()
  await field.fill('ti')
  // Typed over "ti" before the pause of 500 ms is up, so "ti" is missing from the calls checked
  // below, as is the single letter.
  await field.fill('tides')
  await expect.element(page.getByText('Loaded 20 skills · Scroll to load more')).toBeInTheDocument()
  const list = page.getByRole('listbox').element()
  list.scrollTop = list.scrollHeight
  await expect.element(page.getByText('Loaded 37 skills · Reached end')).toBeInTheDocument()
  expect(search.mock.calls.map(([text, limit]) => [text, limit])).toEqual([
    ['tides', 20],
    ['tides', 40],
  ])

  // The query retries once, so "moon" is asked for twice before the failure shows.
  search.mockRejectedValue(new Error('No network'))
  await field.fill('moon')
  await page.getByRole('option', { name: 'Failed to load' }).click()
  expect(await findAccessibilityFaults()).toEqual([])
})

test('a double click installs a skill once, and one from elsewhere is replaced only when people say so', async () => {
  show()
  await button('Add Skills').click()
  const offer = (name: string) => page.getByRole('option', { name })
  let finish = () => {}
  // Keeps the first install open until finish is called, so the second click of the double click
  // meets one still running.
  install.mockImplementationOnce(async ({ name, source }) => {
    await new Promise<void>(resolve => (finish = resolve))
    return add(name, source)
  })
  await offer('Browser Use').dblClick()
  await expect.element(offer('Browser Use').getByText('Installing')).toBeVisible()
  finish()
  await expect.element(offer('Browser Use').getByText('Installed')).toBeVisible()
  // This click meets an entry that is already installed, and choose returns at once.
  await offer('Browser Use').click()
  expect(install).toHaveBeenCalledTimes(1)

  const question = page.getByText('Skill "pdf" is already installed from ann/PDF-tools.')
  await offer('PDF Processing').getByText('Replace ann/PDF-tools').click()
  await expect.element(question).toBeVisible()
  await button('Cancel').click()
  await expect.element(question).not.toBeInTheDocument()
  // Still 1, as Cancel ends before the install. It also frees the key, so the next click on the
  // same entry can ask again.
  expect(install).toHaveBeenCalledTimes(1)
  // A result with an error and not a throw, so the toast carries this text instead of the general
  // one, and the skill is not switched on.
  install.mockResolvedValueOnce({ success: false, skillName: 'pdf', error: 'The disk is full' })
  await offer('PDF Processing').click()
  await button('Confirm').click()
  await expect.poll(notices).toContain('The disk is full')
  expect(enabled()).not.toContain('pdf')
})

test('whoever has a skill of the same name reads that it is kept', async () => {
  // Without a source the skill counts as people's own, which picks the other wording of the
  // question.
  skills = [skill('pdf')]
  show()
  await button('Add Skills').click()
  await page.getByRole('option', { name: 'PDF Processing' }).getByText('Replace ?').click()
  await expect.element(page.getByText('Your own skill "pdf" is kept')).toBeVisible()
  await button('Cancel').click()
  expect(install).not.toHaveBeenCalled()
})

test('of three skills in a repository the broken one says why, and the others are on', async () => {
  // 300 times 11 characters make 3300 for each skill, so the check further down that the error is
  // in view means something even with very long texts.
  const description = 'At length. '.repeat(300)
  const found = ['tides', 'knots', 'stars'].map(name => ({ name, path: name, description }))
  vi.spyOn(platform, 'scanRepo').mockResolvedValue(found)
  // The path equals the name here, so add can take it as the name. Only "knots" fails, and it
  // stands in the middle, so "stars" shows that the rest goes on after a failure.
  vi.spyOn(platform, 'installSkill').mockImplementation(async ({ owner, repo, skillPath }) =>
    skillPath === 'knots'
      ? { success: false, skillName: '', error: 'No SKILL.md found in the specified path' }
      : add(skillPath, `${owner}/${repo}`),
  )
  show()
  await button('Install from GitHub').click()
  const address = page.getByRole('textbox', { name: 'Install from GitHub Repository' })
  await expect.element(address).toHaveFocus()
  // The short form is refused with a notice, and the dialog stays open for the full address.
  await address.fill('ann/sea')
  await userEvent.keyboard('{Enter}')
  await expect.poll(notices).toContain('Please enter a valid GitHub repository URL')
  await address.fill('https://github.com/ann/sea')
  await userEvent.keyboard('{Enter}')
  await page.getByRole('checkbox', { name: 'Select all' }).click()
  await button('Install Selected').click()
  const rows = page.getByRole('dialog').getByRole('listitem')
  await expect.element(rows.nth(2)).toMatchTextContent(/^stars.*Installed$/)
  await expect.element(rows.nth(1).getByText('No SKILL.md found in the specified path')).toBeInViewport()
  await expect.element(rows.nth(0)).toMatchTextContent(/^tides.*Installed$/)
  // "knots" is missing, and the other two follow in the order of the list.
  expect(enabled()).toEqual(['loftwell', 'tides', 'stars'])
  expect(await findAccessibilityFaults()).toEqual([])
  await button('Cancel').click()
  // The four skills from the setup are listed as well, so only a part is compared.
  await expect.poll(names).toEqual(expect.arrayContaining(['tides', 'stars']))
})
