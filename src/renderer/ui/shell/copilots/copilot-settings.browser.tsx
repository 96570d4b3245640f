/*
 * Tests the dialog for copilot settings in a real browser, opened through openDialog and operated
 * by its labels. Storage is replaced with a map that is new for each test, so that what the dialog
 * and the memory functions write can be read back. The tests cover a dialog that stays open
 * through stray clicks, faults and a failed save, a second copilot that starts blank, and the
 * change of an existing one. The dialog has to be registered before the first of them opens it.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { Copilot } from '../../../agent/copilots/copilot'
import { getCopilotMemorySelection } from '../../../agent/copilots/copilot-memory'
import { readAsDataUrl } from '../../../agent/image/resize-image'
import { addMemoryForScope, copilotScope } from '../../../agent/memory/memories'
import { createTestApplication } from '../../../application/test-application'
import { setRendererApplication } from '../../../platform/application'
import { storage } from '../../../platform/storage'
import { uiStore } from '../../../platform/ui-state/ui-store'
import { openDialog } from '../../render/components/dialogs/dialogs'
import { drawPictureFile, findAccessibilityFaults, showOnPage } from '../../render/theme/test-page'
import { registerCopilotSettings } from './register-copilot-settings'

registerCopilotSettings()

let stored: Map<string, unknown>

beforeEach(async () => {
  stored = new Map()
  // The spy looks at the variable on each call, so it reads the map of the current test. A key
  // that was never written gives the initial value of the caller.
  vi.spyOn(storage, 'getItem').mockImplementation(
    async (key, initial) => (stored.get(key) ?? initial) as typeof initial,
  )
  vi.spyOn(storage, 'setItemNow').mockImplementation(async (key, value) => void stored.set(key, value))
  setRendererApplication(createTestApplication())
  await page.viewport(1000, 800)
  showOnPage(<main />)
  await expect.element(page.getByRole('main')).toBeInTheDocument()
})

/**
 * Locators search the page anew at each use, so these constants serve whichever dialog is open.
 */
const dialog = page.getByRole('dialog')
const field = (name: string) => dialog.getByRole('textbox', { name })
const click = (name: string) => dialog.getByRole('button', { name, exact: true }).click()

test('what was written stays until one of the buttons is pressed', async () => {
  const onSave = vi.fn()
  // Not awaited yet, because the answer comes only when the dialog closes. It is awaited after the
  // last save.
  const made = openDialog('copilot-settings', { onSave })
  await expect.element(field('Title')).toHaveFocus()
  await field('Title').fill(' Poet ')
  // The title now differs from its start, so neither Escape nor a click near the corner of the
  // window may close the dialog.
  await userEvent.keyboard('{Escape}')
  const { clientWidth: x, clientHeight: y } = document.documentElement
  document.elementFromPoint(x - 5, y - 5)?.dispatchEvent(new MouseEvent('click', { bubbles: true }))
  // The title is filled and the prompt is not, so the focus has to go to the prompt.
  await click('save')
  await expect.element(field('Prompt Content')).toHaveFocus()
  await expect.element(dialog.getByText('cannot be empty')).toBeVisible()
  expect(await findAccessibilityFaults()).toEqual([])

  // The counter shows the text as written: 16 characters and the line break make 17. Saving trims
  // the break, as the expected prompt below shows.
  await field('Prompt Content').fill('Answer in verse.\n')
  await expect.element(dialog.getByText('cannot be empty')).not.toBeInTheDocument()
  await expect.element(dialog.getByText('17 / 40000 characters')).toBeVisible()
  // Only the next call fails. The later click saves the same text, which shows that the failure
  // lost nothing.
  onSave.mockRejectedValueOnce(new Error('The disk is full'))
  await click('save')
  await expect.poll(() => uiStore.getState().toasts.at(-1)?.content).toBe('Your changes could not be saved.')
  await dialog.getByRole('switch', { name: 'Copilot Memory' }).click()
  await click('save')
  const copilot = await made
  expect(copilot).toMatchObject({ name: 'Poet', prompt: 'Answer in verse.', description: '' })
  expect(onSave).toHaveBeenLastCalledWith(copilot)
  // Memory was switched on before the save that succeeded, so the selection has to be the
  // copilot's own scope.
  expect(await getCopilotMemorySelection(copilot?.id)).toMatchObject({ scope: { copilotId: copilot?.id } })
})

test('the next copilot begins empty, however soon people make it', async () => {
  const first = openDialog('copilot-settings', { onSave() {} })
  await field('Title').fill('Poet')
  await field('Prompt Content').fill('Verse')
  await click('save')
  const { id } = (await first) ?? {}
  // The dialog gives its answer before it hides, so this one may open while the first is still
  // leaving. Neither its texts nor its id may carry over.
  const second = openDialog('copilot-settings', { onSave() {} })
  await expect.element(field('Title')).toHaveValue('')
  await field('Title').fill('Cook')
  await field('Prompt Content').fill('Boil')
  await click('save')
  expect((await second)?.id).not.toBe(id)
})

test('a copilot is changed with its pictures and its memories', async () => {
  const blobs = new Map<string, string>()
  vi.spyOn(storage, 'setBlob').mockImplementation(async (key, text) => void blobs.set(key, text))
  vi.spyOn(storage, 'getBlob').mockImplementation(async key => blobs.get(key) ?? null)
  const cook: Copilot = { id: 'cook', name: 'Cook', prompt: 'Boil', tags: ['food'], createdAt: 5 }
  for (const fact of ['Hates salt', 'Has no oven']) await addMemoryForScope(copilotScope('cook'), fact)
  const changed = openDialog('copilot-settings', { copilot: cook, mode: 'edit', onSave() {} })
  await expect.element(dialog.getByText('2/100')).toBeVisible()
  await dialog.getByRole('listitem').filter({ hasText: 'Hates salt' }).getByRole('button', { name: 'Delete' }).click()
  await expect.element(dialog.getByText('1/100')).toBeVisible()
  // Nothing has been saved yet: a memory is deleted from storage at once, not with the button of
  // the dialog.
  expect(stored.get('copilot-memories')).toEqual({ cook: [expect.objectContaining({ content: 'Has no oven' })] })

  // A script can't choose files in the browser's own picker, so a DataTransfer supplies the list.
  // Setting files fires no event, hence the change event by hand.
  const upload = (name: string, file: File) => {
    const files = new DataTransfer()
    files.items.add(file)
    const input = dialog.getByRole('group', { name }).element().querySelector('input') as HTMLInputElement
    input.files = files.files
    input.dispatchEvent(new Event('change', { bubbles: true }))
  }
  // Six megabytes are over the limit of five, so the file is refused and no blob may be written.
  upload('Icon', new File([new Uint8Array(6 * 1024 * 1024)], 'a.png', { type: 'image/png' }))
  await expect.element(dialog.getByRole('alert')).toMatchTextContent('Support jpg or png file smaller than 5MB')
  expect(blobs.size).toBe(0)
  const pictures = [await drawPictureFile(1), await drawPictureFile(2)] as const
  upload('Icon', pictures[0])
  await expect.element(dialog.getByRole('alert')).not.toBeInTheDocument()
  upload('Set Background Image', pictures[1])
  // Waits until both pictures are stored, since the save button is disabled up to then.
  await expect.poll(() => [...blobs.values()]).toEqual(await Promise.all(pictures.map(readAsDataUrl)))
  await click('save')
  // A map keeps the order of insertion, so the first key belongs to the icon and the second to the
  // background.
  const [icon, background] = [...blobs.keys()].map(storageKey => ({ type: 'storage-key', storageKey }))
  expect(icon?.storageKey).toMatch(/^picture:copilot-icon:cook:[\w-]{36}$/)
  expect(await changed).toMatchObject({ ...cook, avatar: icon, backgroundImage: background })
})
