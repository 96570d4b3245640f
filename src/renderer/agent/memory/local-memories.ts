// What other agents remember on this machine may become the user's memories, too.
import { storage } from '../../platform/storage'

const SCANNED_KEY = 'agent-memories-auto-scan-done'

/** The program looks once by itself, then only when people ask for it. */
export const hasCompletedLocalMemoryAutoScan = async () => (await storage.getItem<unknown>(SCANNED_KEY, null)) === true

export const markLocalMemoryAutoScanCompleted = () => storage.setItemNow(SCANNED_KEY, true)
