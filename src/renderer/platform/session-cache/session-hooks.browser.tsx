/*
 * Draws a chat and the list of chats through the query hooks and records which of them is drawn
 * again. Both components push a line onto the same array at every render. Updates go in through
 * bridge.project and reach the components by way of the query client, so the provider and the
 * bridge must be given the same one.
 */
import { QueryClientProvider } from '@tanstack/react-query'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, expect, test, vi } from 'vitest'
import type { Message } from '../../../shared/session/message'
import type { Session, SessionMetaRecord } from '../../../shared/session/session'
import { createChatQueryClient } from './query-client'
import { createSessionHooks, type SessionHooks } from './session-hooks'
import { SessionQueryBridge } from './session-query-bridge'

/**
 * Kept outside the test so that the screen is taken down even when an expectation fails.
 */
let root: Root | undefined
afterEach(() => root?.unmount())

interface ScreenProps {
  hooks: SessionHooks
  drawn: string[]
}

function Chat({ hooks, drawn }: ScreenProps) {
  drawn.push(`chat ${hooks.useSession('a').session?.messages.length}`)
  return null
}

function List({ hooks, drawn }: ScreenProps) {
  drawn.push(`list ${hooks.useSessionList().sessionMetaList.map(({ name }) => name)}`)
  return null
}

test('a message that is written redraws its chat, but not the list of chats', async () => {
  const session = (count: number): Session => ({ id: 'a', name: 'A chat', messages: Array(count).fill({} as Message) })
  const record: SessionMetaRecord = { id: 'a', name: 'A chat', sortOrder: 1, createdAt: 1 }
  const client = createChatQueryClient()
  const page = { items: [record], nextCursor: null, total: 1 }
  const bridge = new SessionQueryBridge(
    client,
    {
      getSession: async () => session(1),
      listSessionsMetaPage: async () => page,
      listArchivedSessionsMetaPage: async () => page,
    },
    { subscribe: () => () => {} },
  )
  const hooks = createSessionHooks(bridge.queries)
  const drawn: string[] = []
  root = createRoot(document.createElement('div'))
  root.render(
    <QueryClientProvider client={client}>
      <Chat hooks={hooks} drawn={drawn} />
      <List hooks={hooks} drawn={drawn} />
    </QueryClientProvider>,
  )
  await vi.waitFor(() => expect(drawn).toEqual(expect.arrayContaining(['chat 1', 'list A chat'])), 20_000)

  // Emptied in place, because the components hold this very array.
  drawn.length = 0
  const update = (next: Session, meta: SessionMetaRecord) =>
    bridge.project({ type: 'session-updated', session: next, meta, preserveCachedGeneratingMessages: true })
  // The extra key holds undefined, so the record differs in its keys but not in anything the list
  // shows.
  await update(session(2), { ...record, recoveryArchived: undefined })
  await vi.waitFor(() => expect(drawn).toContain('chat 2'), 20_000)
  // Compares the whole array: a redraw of the list would have left a line of its own.
  expect(drawn).toEqual(['chat 2'])

  // Shows that the list does follow a change it displays, so its silence above means something.
  await update({ ...session(2), name: 'Renamed' }, { ...record, name: 'Renamed' })
  await vi.waitFor(() => expect(drawn).toContain('list Renamed'), 20_000)
})
