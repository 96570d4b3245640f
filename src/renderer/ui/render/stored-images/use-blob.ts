// Blobs for screens: read once for all who show them, and kept a minute after the last of them is gone.
import { queryOptions, useQuery } from '@tanstack/react-query'
import { rendererApplication } from '../../../platform/application'
import { getLogger } from '../../../platform/logging/logger'
import { storage } from '../../../platform/storage'

const log = getLogger('blobs')

function blobQuery(storageKey: string) {
  return queryOptions({
    queryKey: ['blob', storageKey],
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: 60_000,
    queryFn: async () => {
      try {
        return await storage.getBlob(storageKey)
      } catch (error) {
        log.warn(`The blob "${storageKey}" can't be read:`, error)
        return null
      }
    },
  })
}

/** The text of a blob; null when there is none that can be read, nothing while it is being read or without a key. */
export function useBlob(storageKey: string | null | undefined): string | null | undefined {
  return useQuery({ ...blobQuery(storageKey ?? ''), enabled: Boolean(storageKey) }).data
}

/** For code that needs a blob at some later moment. Always the same function. */
export function useFetchBlob(): (storageKey: string) => Promise<string | null> {
  return fetchBlob
}

const fetchBlob = (storageKey: string) => rendererApplication.queryClient.fetchQuery(blobQuery(storageKey))
