/*
 * Checks that the onboarding record is stored bare, that callers at the same time share one read,
 * and that a failed read reaches the caller.
 */
import { expect, test, vi } from 'vitest'
import { storage } from '../storage'
import { initOnboardingStore, onboardingStore } from './onboarding'

test('the record is stored as it is, and read once', async () => {
  await storage.setItemNow('onboarding', { completed: true })
  const read = vi.spyOn(storage, 'getItem')
  const [first, second] = await Promise.all([initOnboardingStore(), initOnboardingStore()])
  expect(first.completed && second.completed).toBe(true)
  expect(read).toHaveBeenCalledOnce()

  onboardingStore.getState().reset()
  await storage.flush()
  expect(await storage.getItem('onboarding', null)).toEqual({ completed: false })
})

test('a storage that cannot be read is told, and nobody takes it for an empty one', async () => {
  vi.spyOn(storage, 'getItem').mockRejectedValue(new Error('unreadable'))
  // Rehydrates directly, because `initOnboardingStore` would hand back the finished load of the
  // test above.
  await expect(onboardingStore.persist.rehydrate()).rejects.toThrow('unreadable')
})
