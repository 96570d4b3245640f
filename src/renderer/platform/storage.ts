import { platform } from './desktop/platform'
import { saveOnClosing } from './storage/closing'
import { StoreStorage } from './storage/store-storage'

/** All that the page keeps between runs goes through here. */
export const storage = new StoreStorage(platform)

if (globalThis.parlaneBridge) saveOnClosing(storage, globalThis.parlaneBridge)
