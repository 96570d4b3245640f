/*
 * Follows the toasts of an archived chat through the shared UI store: the offer to undo, two
 * failed attempts and the confirmation that opens the chat.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { translate } from '../../../locales/translate'
import { uiStore } from '../../../platform/ui-state/ui-store'
import { showSessionArchiveUndo } from './archive-undo'

const lastToast = () => uiStore.getState().toasts.at(-1)

// The store outlives a test, so its toasts are cleared.
afterEach(() => uiStore.setState({ toasts: [] }))

test('undoing can be tried again as often as it fails, and then leads to the chat', async () => {
  const restore = vi.fn().mockRejectedValueOnce(new Error('Disk full')).mockRejectedValueOnce(new Error('Disk full'))
  const openSession = vi.fn()
  showSessionArchiveUndo({ t: translate, restore, openSession })
  // Each label is the one shown before its click: Undo and the first Retry fail, the second Retry
  // succeeds. Each click adds one toast.
  for (const label of ['Undo', 'Retry', 'Retry']) {
    expect(lastToast()?.action?.label).toBe(label)
    const shown = uiStore.getState().toasts.length
    lastToast()?.action?.onClick?.()
    await expect.poll(() => uiStore.getState().toasts.length).toBe(shown + 1)
  }
  expect(lastToast()).toMatchObject({ content: 'Chat restored', duration: 5000, action: { label: 'Open' } })
  lastToast()?.action?.onClick?.()
  expect(restore).toHaveBeenCalledTimes(3)
  expect(openSession).toHaveBeenCalledOnce()
})
