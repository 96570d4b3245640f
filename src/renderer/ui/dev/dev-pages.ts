import type { ComponentType } from 'react'

interface DevPage {
  path: `/dev/${string}`
  name: string
  description: string
  tags: readonly string[]
  load: () => Promise<ComponentType>
}

/** The developers' tools, in the order in which their start page shows them. A new one is a new row. */
export const devPages: readonly DevPage[] = [
  {
    path: '/dev/storage',
    name: 'Storage Explorer',
    description: 'Inspect key-value and blob storage entries provided by the unified platform layer',
    tags: ['Tool', 'Storage'],
    load: async () => (await import('./storage/storage-viewer-page')).StorageViewerPage,
  },
  {
    path: '/dev/css-var',
    name: 'CSS Variables Preview',
    description: 'CSS Variables Preview',
    tags: ['UI'],
    load: async () => (await import('./css-var/theme-colors-page')).ThemeColorsPage,
  },
  {
    path: '/dev/context-generator',
    name: 'Context Generator',
    description: 'Generate fake conversation context for testing context management and token estimation',
    tags: ['Tool', 'Testing'],
    load: async () => (await import('./context-generator/context-generator-page')).ContextGeneratorPage,
  },
  {
    path: '/dev/session-rag',
    name: 'Session RAG Inspector',
    description: 'Inspect local libsql state for session attachment RAG',
    tags: ['Tool', 'RAG'],
    load: async () => (await import('./session-rag/session-rag-page')).SessionRagPage,
  },
  {
    path: '/dev/ui-inventory',
    name: 'UI Inventory',
    description: 'Complete generated catalog of UI pages, components, states, text, and preview links',
    tags: ['Tool', 'UI'],
    load: async () => (await import('./ui-inventory/ui-inventory-page')).UiInventoryPage,
  },
]
