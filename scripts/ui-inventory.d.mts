/*
 * Gives TypeScript callers the types of the Vite plugin and of the function behind it.
 */
import type { Plugin } from 'vite'
import type { InventoryItem } from '../src/renderer/ui/dev/ui-inventory/inventory-item'

export function uiInventory(): Plugin
export function describeInterface(sources: readonly (readonly [path: string, text: string])[]): InventoryItem[]
