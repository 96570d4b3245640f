import { z } from 'zod'
import { type PersistStorage, persist } from 'zustand/middleware'
import { createStore } from 'zustand/vanilla'
import { storage } from '../storage'
import { loadOnce } from './load-once'

interface Onboarding {
  completed: boolean
  markCompleted(): void
  reset(): void
}

const OnboardingSchema = z.object({ completed: z.boolean() })

/** The record itself is stored, without the library's wrapper around it. */
const onboardingStorage: PersistStorage<z.infer<typeof OnboardingSchema>> = {
  async getItem(key) {
    const stored = OnboardingSchema.safeParse(await storage.getItem(key, null))
    return stored.success ? { state: stored.data } : null
  },
  setItem: (key, { state }) => storage.setItem(key, state),
  removeItem: key => storage.removeItem(key),
}

/** Whether somebody has been through the introduction. */
export const onboardingStore = createStore<Onboarding>()(
  persist(
    set => ({
      completed: false,
      markCompleted: () => set({ completed: true }),
      reset: () => set({ completed: false }),
    }),
    {
      name: 'onboarding',
      storage: onboardingStorage,
      partialize: ({ completed }) => ({ completed }),
      skipHydration: true,
      // The library would keep to itself that the page's storage cannot be read.
      onRehydrateStorage: () => (_, error) => {
        if (error) throw error
      },
    },
  ),
)

export const initOnboardingStore = loadOnce(onboardingStore)
