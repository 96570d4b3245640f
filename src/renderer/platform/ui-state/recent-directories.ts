/*
 * Keeps a short list of folder paths in a zustand store and in local storage. Nothing is read on
 * creation, so `initRecentDirectoriesStore` has to run first: a path added earlier stays in memory
 * only, and a stored list then replaces it.
 */
import { z } from 'zod'
import { useStore } from 'zustand'
import { persist } from 'zustand/middleware'
import { createStore } from 'zustand/vanilla'
import { loadOnce } from './load-once'
import { keepInLocalStorage } from './local-storage'

export const MAX_RECENT = 5

interface RecentDirectories {
  /** The latest first. */
  directories: string[]
  /**
   * Paths are compared as plain text, so "/a" and "/a/" take two places.
   */
  addDirectory(path: string): void
}

/** The working folders that people picked last. */
export const recentDirectoriesStore = createStore<RecentDirectories>()(
  persist(
    set => ({
      directories: [],
      addDirectory: path =>
        set(({ directories }) => ({
          directories: [path, ...directories.filter(other => other !== path)].slice(0, MAX_RECENT),
        })),
    }),
    {
      name: 'recent-directories',
      storage: keepInLocalStorage(z.object({ directories: z.array(z.string()) })),
      partialize: ({ directories }) => ({ directories }),
      skipHydration: true,
    },
  ),
)

export const initRecentDirectoriesStore = loadOnce(recentDirectoriesStore)

export const useRecentDirectories = () => useStore(recentDirectoriesStore, state => state.directories)
