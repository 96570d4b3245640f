import { useInfiniteQuery } from '@tanstack/react-query'
import { useEffect, useMemo, useState } from 'react'
import { searchMarketplace } from '../../../../agent/skills/search-marketplace'
import { withoutRepetitions } from './entries'

const SEARCH_PAGE_SIZE = 20
const SEARCH_MAX_LIMIT = 200
const SEARCH_DEBOUNCE_MS = 500
const SEARCH_MIN_QUERY_LENGTH = 2

const MINUTE = 60_000

/** Looks for what people have typed as soon as they pause. The marketplace gives each further page with all before it. */
export function useMarketplaceSearch(typed: string) {
  const text = typed.trim()
  const isTooShort = text.length < SEARCH_MIN_QUERY_LENGTH
  const search = useSettledSearch(isTooShort ? '' : text)
  const query = useInfiniteQuery({
    queryKey: ['skills-market-search', search],
    queryFn: ({ pageParam: limit, signal }) => searchMarketplace(search, limit, signal),
    initialPageParam: SEARCH_PAGE_SIZE,
    getNextPageParam: (results, _, limit) =>
      results.length >= limit && limit < SEARCH_MAX_LIMIT ? limit + SEARCH_PAGE_SIZE : undefined,
    maxPages: 1, // The newest holds all.
    enabled: search !== '',
    staleTime: 5 * MINUTE,
    gcTime: 15 * MINUTE,
    retry: 1,
  })
  const newest = query.data?.pages.at(-1)
  return {
    results: useMemo(() => withoutRepetitions(newest ?? []), [newest]),
    isTooShort: isTooShort && text !== '',
    isSearching: query.isLoading,
    hasFailed: query.isError,
    searchAgain: () => void query.refetch(),
    hasMore: query.hasNextPage,
    isLoadingMore: query.isFetchingNextPage,
    loadMore: () => void query.fetchNextPage(),
  }
}

/** What was searched for stays until people pause, unless nothing is left to search for. */
function useSettledSearch(search: string): string {
  const [settled, setSettled] = useState(search)
  useEffect(() => {
    const timer = setTimeout(() => setSettled(search), search ? SEARCH_DEBOUNCE_MS : 0)
    return () => clearTimeout(timer)
  }, [search])
  return search && settled
}
