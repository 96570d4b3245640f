// The history of requests for pictures, as it is stored and as screens follow it.
import { queryOptions, useInfiniteQuery, useQueries, useQuery } from '@tanstack/react-query'
import type { ImageGeneration } from '../../../shared/session/image-generation'
import { rendererApplication } from '../../platform/application'
import { PAGE_SIZE } from '../../platform/databases/image-generation-storage'
import { platform } from '../../platform/desktop/platform'
import { getLogger } from '../../platform/logging/logger'
import { waitForRoom } from './wait-for-room'

const log = getLogger('image-generation-store')

const IMAGE_GEN_QUERY_KEY = 'image-generation'
const IMAGE_GEN_LIST_QUERY_KEY = 'image-generation-list'

const FRESH_MS = 5 * 60_000

const recordQuery = (id: string | null) =>
  queryOptions({
    queryKey: [IMAGE_GEN_QUERY_KEY, id],
    queryFn: () => (id ? platform.getImageGenerationStorage().getById(id) : null),
    staleTime: FRESH_MS,
    enabled: Boolean(id),
  })

/** The newest first, page by page. */
export function useImageGenerationHistory(pageSize = PAGE_SIZE) {
  return useInfiniteQuery({
    queryKey: [IMAGE_GEN_LIST_QUERY_KEY],
    queryFn: ({ pageParam }) => platform.getImageGenerationStorage().getPage(pageParam, pageSize),
    initialPageParam: 0,
    getNextPageParam: page => page.nextCursor,
    staleTime: FRESH_MS,
  })
}

export function useImageGenerationRecord(id: string | null) {
  return useQuery(recordQuery(id))
}

/** In the order of the ids; nothing for those that are being read or don't exist. */
export function useImageGenerationRecords(ids: readonly string[]): (ImageGeneration | null | undefined)[] {
  return useQueries({ queries: ids.map(recordQuery), combine: results => results.map(({ data }) => data) })
}

export async function createRecord(
  fields: Pick<ImageGeneration, 'prompt' | 'referenceImages' | 'model'> & Partial<ImageGeneration>,
): Promise<ImageGeneration> {
  const record: ImageGeneration = {
    id: crypto.randomUUID(),
    createdAt: Date.now(),
    status: 'pending',
    generatedImages: [],
    ...fields,
  }
  await platform.getImageGenerationStorage().create(record)
  log.info('Created image generation record:', record.id)
  show(record)
  refreshHistory()
  return record
}

/** Changes follow each other in the order of the calls. Null when people have deleted the record meanwhile. */
export async function updateRecord(
  id: string,
  change: Partial<ImageGeneration> | ((record: ImageGeneration) => Partial<ImageGeneration>),
): Promise<ImageGeneration | null> {
  const record = await waitForRoom(() => platform.getImageGenerationStorage().update(id, change))
  if (record) show(record)
  else log.info('Record not found for update:', id)
  return record
}

export const addGeneratedImage = (id: string, image: string) =>
  updateRecord(id, ({ generatedImages }) => ({ generatedImages: [...generatedImages, image] }))

export function refreshHistory(): void {
  void rendererApplication.queryClient.invalidateQueries({ queryKey: [IMAGE_GEN_LIST_QUERY_KEY] })
}

/** Screens follow the record without reading it again. */
function show(record: ImageGeneration): void {
  rendererApplication.queryClient.setQueryData(recordQuery(record.id).queryKey, record)
}
