/** A row that leaves the page takes the focus with it. Then what `selector` finds in the row beside it gets it. */
export async function keepFocusNear(row: Element | null, selector: string, act: () => Promise<void>): Promise<void> {
  const item = row?.closest('li')
  const neighbours = [item?.nextElementSibling, item?.previousElementSibling]
  const controls = neighbours.map(neighbour => neighbour?.querySelector<HTMLElement>(selector))
  await act()
  requestAnimationFrame(() => {
    if (document.activeElement !== document.body) return
    controls.find(control => control?.isConnected)?.focus({ preventScroll: true })
  })
}
