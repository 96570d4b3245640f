/** Made by `scripts/ui-inventory.mjs` while the page is built. */
declare module 'virtual:ui-inventory' {
  /** By path. */
  export const uiInventoryItems: readonly import('./inventory-item').InventoryItem[]
  /** In ISO 8601. */
  export const uiInventoryGeneratedAt: string
}
