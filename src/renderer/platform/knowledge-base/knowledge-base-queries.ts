// What screens know of the knowledge bases: asked once for all of them.
import { type InfiniteData, useInfiniteQuery, useQuery } from '@tanstack/react-query'
import { uniqBy } from 'es-toolkit'
import type { KnowledgeBaseFile } from '../../../shared/knowledge-base/requests'
import { rendererApplication } from '../application'
import { platform } from '../desktop/platform'

const BASES = 'knowledge-bases'
const FILES = 'knowledge-base-files'
const FILES_COUNT = 'knowledge-base-files-count'

/** In milliseconds, while files are worked on: nobody tells the page how far they are. */
const LOOK_AGAIN = 2000

interface FilesPage {
  files: KnowledgeBaseFile[]
  /** None after the last page, which is the first one that is not full. */
  nextCursor: number | undefined
}

export function useKnowledgeBases(enabled = true) {
  return useQuery({
    queryKey: [BASES],
    queryFn: () => platform.getKnowledgeBaseController().list(),
    enabled,
    retry: false,
  })
}

export function useKnowledgeBaseFilesCount(id: number) {
  return useQuery({ queryKey: [FILES_COUNT, id], queryFn: () => platform.getKnowledgeBaseController().countFiles(id) })
}

/** The newest first, page by page. Looks again for as long as one of them is not at its end. */
export function useKnowledgeBaseFiles(id: number, pageSize = 20) {
  return useInfiniteQuery({
    queryKey: [FILES, id, pageSize],
    async queryFn({ pageParam }): Promise<FilesPage> {
      const controller = platform.getKnowledgeBaseController()
      const files = await controller.listFilesPaginated(id, pageParam * pageSize, pageSize)
      return { files, nextCursor: files.length === pageSize ? pageParam + 1 : undefined }
    },
    initialPageParam: 0,
    getNextPageParam: page => page.nextCursor,
    select: collectFiles,
    refetchInterval: ({ state }) =>
      state.data?.pages.some(({ files }) => files.some(isUnfinished)) ? LOOK_AGAIN : false,
  })
}

/** A file that comes while people turn the pages moves the others on, so that one may stand on two of them. */
const collectFiles = ({ pages }: InfiniteData<FilesPage>) =>
  uniqBy(
    pages.flatMap(({ files }) => files),
    ({ id }) => id,
  )

const isUnfinished = ({ status }: KnowledgeBaseFile) => status !== 'done' && status !== 'failed'

/** Done when the lists have been read again. */
export const invalidateKnowledgeBases = () => rendererApplication.queryClient.invalidateQueries({ queryKey: [BASES] })

/** The same for the files of one base and their number. */
export async function invalidateFiles(id: number): Promise<void> {
  const { queryClient } = rendererApplication
  await Promise.all([FILES, FILES_COUNT].map(name => queryClient.invalidateQueries({ queryKey: [name, id] })))
}
