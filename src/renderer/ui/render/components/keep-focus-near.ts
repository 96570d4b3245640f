/** In frames: a list is drawn again a moment after it has changed. */
const PATIENCE = 20

/** A row that leaves the page takes the focus with it. Then what `selector` finds in the row beside it gets it. */
export async function keepFocusNear(row: Element | null, selector: string, act: () => Promise<void>): Promise<void> {
  const item = row?.closest('li')
  const neighbours = [item?.nextElementSibling, item?.previousElementSibling]
  const controls = neighbours.map(neighbour => neighbour?.querySelector<HTMLElement>(selector))
  await act()
  const look = (frames: number) => {
    if (document.activeElement === document.body) {
      controls.find(control => control?.isConnected)?.focus({ preventScroll: true })
    } else if (frames > 0 && item?.contains(document.activeElement)) {
      requestAnimationFrame(() => look(frames - 1))
    }
  }
  requestAnimationFrame(() => look(PATIENCE))
}
