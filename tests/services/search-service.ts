// Stands in for the search services: a list of pages on this machine, found by the words of their titles.
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'

export interface FoundPage {
  title: string
  link: string
  snippet: string
}

export interface SearchService {
  origin: string
  /** What was searched, the oldest first. */
  queries: string[]
  close(): Promise<void>
}

const PAGES: FoundPage[] = [
  {
    title: 'The tides of Brighthelm harbour',
    link: 'https://harbour.example/tides',
    snippet: 'High tide in Brighthelm is at 14:07 today.',
  },
  { title: 'Harbour festival', link: 'https://festival.example', snippet: 'Boats, music and fish on Saturday.' },
]

/** Answers as Bing's result page does. Its list of news is empty. */
export async function startSearchService(pages: readonly FoundPage[] = PAGES): Promise<SearchService> {
  const queries: string[] = []
  const server = createServer((request, response) => {
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://localhost')
    const query = searchParams.get('q') ?? ''
    response.setHeader('content-type', 'text/html; charset=utf-8')
    if (pathname !== '/search') return response.end('')
    queries.push(query)
    const words = query.toLowerCase().split(/\W+/).filter(Boolean)
    const found = pages.filter(({ title }) => words.some(word => title.toLowerCase().includes(word)))
    response.end(`<html><ol id="b_results">${found.map(describe).join('')}</ol></html>`)
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  return {
    origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    queries,
    async close() {
      server.closeAllConnections()
      server.close()
      await once(server, 'close')
    },
  }
}

const describe = ({ title, link, snippet }: FoundPage) =>
  `<li class="b_algo"><h2><a href="${link}">${title}</a></h2><p class="b_lineclamp2">${snippet}</p></li>`
