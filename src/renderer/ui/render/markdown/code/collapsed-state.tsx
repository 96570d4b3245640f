/** Which code blocks are folded. It outlives the rows of a list, which come and go as people scroll. */
import { createContext, type ReactNode, use, useCallback, useLayoutEffect, useState } from 'react'
import { createStore, useStore } from 'zustand'
import { getLogger } from '../../../../platform/logging/logger'

interface CollapsedStates {
  /**
   * Holds only blocks that were folded or unfolded explicitly.
   */
  collapsedStates: ReadonlyMap<string, boolean>
  /** Of every block that is not in the map. */
  defaultCollapsed: boolean
  toggleCollapse(id: string): void
  setCollapse(id: string, collapsed: boolean): void
  isCollapsed(id: string): boolean
  resetAll(): void
}

function createCollapsedStates(defaultCollapsed: boolean) {
  return createStore<CollapsedStates>()((set, get) => ({
    collapsedStates: new Map(),
    defaultCollapsed,
    // Starts from what is shown now: with a default of true, the first toggle of an unknown block
    // stores false.
    toggleCollapse: id => get().setCollapse(id, !get().isCollapsed(id)),
    // Copies the map, so that the one in the earlier state stays as it was.
    setCollapse: (id, collapsed) =>
      set(({ collapsedStates }) => ({ collapsedStates: new Map(collapsedStates).set(id, collapsed) })),
    // A stored false is kept by ??, so a block opened by hand stays open although the default is
    // true.
    isCollapsed: id => get().collapsedStates.get(id) ?? get().defaultCollapsed,
    // The default stays, since set merges; all blocks follow it again.
    resetAll: () => set({ collapsedStates: new Map() }),
  }))
}

const CollapsedStatesContext = createContext<ReturnType<typeof createCollapsedStates> | undefined>(undefined)

interface BlockCodeCollapsedStateProviderProps {
  defaultCollapsed?: boolean
  children: ReactNode
}

export function BlockCodeCollapsedStateProvider({
  defaultCollapsed = false,
  children,
}: BlockCodeCollapsedStateProviderProps) {
  // Made once for each mounted provider, so its entries survive new drawings. A later change of
  // defaultCollapsed comes in through the effect below.
  const [store] = useState(() => createCollapsedStates(defaultCollapsed))
  // Runs before the browser paints, and changes only blocks without an entry of their own.
  useLayoutEffect(() => store.setState({ defaultCollapsed }), [store, defaultCollapsed])
  return <CollapsedStatesContext value={store}>{children}</CollapsedStatesContext>
}

const logger = getLogger('code-blocks')

/**
 * Each block subscribes to its own boolean, so folding one doesn't redraw the others.
 */
export function useBlockCodeCollapsedState(id: string) {
  const store = use(CollapsedStatesContext)
  if (!store) throw new Error('useBlockCodeCollapsedState must be used within a BlockCodeCollapsedStateProvider')
  // Only a warning: blocks without an id would share one entry and fold together.
  if (!id) logger.warn('useBlockCodeCollapsedState: messageId is empty, collapse state may not work correctly')
  return {
    collapsed: useStore(store, states => states.isCollapsed(id)),
    toggleCollapsed: useCallback(() => store.getState().toggleCollapse(id), [store, id]),
    setCollapsed: useCallback((collapsed: boolean) => store.getState().setCollapse(id, collapsed), [store, id]),
  }
}
