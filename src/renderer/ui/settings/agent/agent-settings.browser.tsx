/*
 * Mounts the soul editor and the two memory sections in a browser page and works them by role and
 * label, as a person would. Reads and writes of `storage` go to a Map that is new for each test,
 * so what a click has done can be checked on the page, through the memory functions or in the Map
 * itself. The draft of the soul is not in that Map: it is module state of the editor's draft code
 * and is not reset between tests. Within a test the order matters, since later steps build on what
 * earlier ones have stored.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { addMemoryForScope, copilotScope, GLOBAL_SCOPE } from '../../../agent/memory/memories'
import { readSoul, writeSoul } from '../../../agent/memory/soul'
import { createTestApplication } from '../../../application/test-application'
import { setRendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import { storage } from '../../../platform/storage'
import { uiStore } from '../../../platform/ui-state/ui-store'
import { registerSharedDialogs } from '../../render/components/dialogs/register-shared-dialogs'
import { findAccessibilityFaults, showOnPage } from '../../render/theme/test-page'
import { CopilotMemoriesSection } from './copilot-memories-section'
import { MemoriesSection } from './memories-section'
import { SoulEditor } from './soul-editor'

// The question before a soul is replaced is opened by its name, 'confirm', so the dialogs have to
// be registered before a test presses Save.
registerSharedDialogs()

let stored: Map<string, unknown>

beforeEach(() => {
  stored = new Map()
  // A key that is missing gives the caller's own initial value, and so does one that holds null,
  // because of `??`.
  vi.spyOn(storage, 'getItem').mockImplementation(
    async (key, initial) => (stored.get(key) ?? initial) as typeof initial,
  )
  // `void` drops the Map that `set` returns, so the promise resolves to undefined.
  vi.spyOn(storage, 'setItemNow').mockImplementation(async (key, value) => void stored.set(key, value))
  setRendererApplication(createTestApplication())
})

const button = (name: string) => page.getByRole('button', { name, exact: true })
/**
 * Undefined as long as there is no toast, which lets `expect.poll` call it before the first one
 * appears.
 */
const lastToast = () => uiStore.getState().toasts.at(-1)?.content

test('the soul that somebody writes outlives its page, and no agent’s own changes are lost under it', async () => {
  // With `false` nothing is drawn, so the editor is unmounted and its React state is lost.
  // Whatever it shows after its return comes from the draft or the storage.
  const screen = (shown: boolean) => shown && <SoulEditor />
  const { draw } = showOnPage(screen(true))
  const soul = page.getByRole('textbox', { name: 'Soul' })
  const leaveAndReturn = async () => {
    draw(screen(false))
    await expect.element(soul).not.toBeInTheDocument()
    draw(screen(true))
    // The field is disabled until the soul has been read, so being enabled means that its text is
    // the loaded one.
    await expect.element(soul).toBeEnabled()
  }
  await expect.element(soul).toHaveValue((await readSoul()).content)
  await soul.fill('Be kind')
  await leaveAndReturn()
  await expect.element(soul).toHaveValue('Be kind')

  // The template goes in as if typed, so the browser's own undo brings 'Be kind' back.
  await button('Reset to template').click()
  await expect.element(soul).toHaveValue(expect.stringContaining('# Soul'))
  await userEvent.keyboard('{Control>}z{/Control}')
  await expect.element(soul).toHaveValue('Be kind')
  await button('Reset to template').click()
  await expect.element(soul).toHaveValue(expect.stringContaining('# Soul'))
  // The template was only inserted and neither edited nor saved, so the draft still holds 'Be
  // kind', and that is what returns.
  await leaveAndReturn()
  await expect.element(soul).toHaveValue('Be kind')

  // Plays the agent that writes while the editor is open. 'Be brief' is neither the text that the
  // draft was begun with nor the draft itself, so Save has to ask: the first answer leaves the
  // storage alone, the second replaces it.
  await writeSoul('Be brief')
  await button('Save').click()
  const question = page.getByRole('dialog')
  await question.getByRole('button', { name: 'Continue Editing' }).click()
  await expect.element(question).not.toBeInTheDocument()
  expect((await readSoul()).content).toBe('Be brief')
  await button('Save').click()
  await question.getByRole('button', { name: 'Save' }).click()
  await expect.poll(async () => (await readSoul()).content).toBe('Be kind')
  await expect.element(page.getByText('Unsaved changes')).not.toBeInTheDocument()

  // One character over the 16000 that the agent reads only warns and can still be saved; 32001 is
  // over what may be stored and disables Save.
  await soul.fill('x'.repeat(16_001))
  await expect.element(page.getByText('only the first 16000 of 16001 characters')).toBeVisible()
  await expect.element(button('Save')).toBeEnabled()
  await soul.fill('x'.repeat(32_001))
  await expect.element(button('Save')).toBeDisabled()
  await button('Discard Changes').click()
  await question.getByRole('button', { name: 'Discard Changes' }).click()
  await expect.element(soul).toHaveValue('Be kind')
})

test('what other agents know is looked for once, and becomes a memory only when people choose it', async () => {
  const candidate = (id: string, content: string) =>
    ({ id, content, source: 'codex', displayPath: '~/.codex/AGENTS.md' }) as const
  const candidates = [candidate('a', 'Likes tea'), candidate('b', 'Lives in Oslo'), candidate('c', 'Uses vim')]
  // 'Likes tea' is a memory already by the time of the scan, so two of the three candidates are
  // left, and both start selected.
  const scan = vi.spyOn(platform, 'scanLocalAgentMemories').mockResolvedValue({ candidates, skippedFiles: 0 })
  await addMemoryForScope(GLOBAL_SCOPE, 'Likes tea')
  const { draw } = showOnPage(<MemoriesSection />)
  const review = page.getByRole('dialog')
  await expect.element(review.getByText('2 selected')).toBeVisible()
  expect(await findAccessibilityFaults()).toEqual([])
  await review.getByRole('checkbox', { name: 'Uses vim' }).click()
  await expect.element(review.getByRole('checkbox', { name: 'Select all' })).toBePartiallyChecked()
  await review.getByRole('button', { name: 'Import selected' }).click()
  // One memory from before and one imported make 2. The scan after the import then finds just
  // 'Uses vim', which was left out.
  await expect.element(page.getByText('2/100')).toBeVisible()
  await expect.element(page.getByText('Found 1 new local memories.')).toBeVisible()
  expect(lastToast()).toMatch(/^Imported 1 memories\. 0 /)

  // Counted here because the automatic scan and the one after the import have both run; what
  // follows must add none.
  const scans = scan.mock.calls.length
  draw(null)
  await expect.element(page.getByText('2/100')).not.toBeInTheDocument()
  draw(<MemoriesSection />)
  await page.getByRole('listitem').filter({ hasText: 'Likes tea' }).getByRole('button', { name: 'Delete' }).click()
  await expect.element(page.getByText('1/100')).toBeVisible()
  expect(scan).toHaveBeenCalledTimes(scans)

  scan.mockRejectedValueOnce(new Error('No'))
  await button('Scan again').click()
  await expect.poll(lastToast).toBe('Failed to scan local memories.')
})

test('each copilot’s memories stand under its name, and go when people say so twice', async () => {
  // No copilot with this id is set up here, so its name can come only from the remembered owners.
  stored.set('copilot-memory-owners', [{ id: 'gone', name: 'Guide' }])
  // Neither an entry without content nor a value that is no list may break the section. The
  // headings below show that both are left out.
  stored.set('copilot-memories', { broken: [{ id: 'x' }], odd: 5 })
  await addMemoryForScope(copilotScope('unknown'), 'Hates rhymes')
  await addMemoryForScope(copilotScope('gone'), 'Hates stairs')
  showOnPage(<CopilotMemoriesSection />)
  await expect.element(page.getByRole('region', { name: 'Guide' }).getByText('1/100')).toBeVisible()
  expect(
    page
      .getByRole('heading', { level: 4 })
      .elements()
      .map(({ textContent }) => textContent),
  ).toEqual(['Guide', 'Unnamed copilot'])
  await page.getByRole('region', { name: 'Guide' }).getByRole('button', { name: 'Clear all' }).click()
  // The first click only opens the question, so the list must still be stored.
  expect(stored.get('copilot-memories')).toHaveProperty('gone')
  await page.getByRole('dialog').getByRole('button', { name: 'Clear all' }).click()
  await expect.element(page.getByRole('region', { name: 'Guide' })).not.toBeInTheDocument()
  expect(stored.get('copilot-memories')).not.toHaveProperty('gone')
  // This takes the last memory there is, after which the section draws nothing, not even its own
  // heading.
  await page.getByRole('button', { name: 'Delete' }).click()
  await expect.element(page.getByRole('heading')).not.toBeInTheDocument()
})
