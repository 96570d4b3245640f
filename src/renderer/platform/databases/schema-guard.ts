import { create } from 'zustand'

/** Names of databases that this page cannot use as they are; a dialog that cannot be dismissed says so. */
interface DbSchemaGuard {
  schemaTooNewDbName: string | null
  upgradedElsewhereDbName: string | null
  upgradeBlockedDbName: string | null
  reportSchemaTooNew(name: string): void
  reportUpgradedElsewhere(name: string): void
  reportUpgradeBlocked(name: string): void
  clearUpgradeBlocked(name: string): void
}

export const useDbSchemaGuardStore = create<DbSchemaGuard>(set => ({
  schemaTooNewDbName: null,
  upgradedElsewhereDbName: null,
  upgradeBlockedDbName: null,
  reportSchemaTooNew: schemaTooNewDbName => set({ schemaTooNewDbName }),
  reportUpgradedElsewhere: upgradedElsewhereDbName => set({ upgradedElsewhereDbName }),
  reportUpgradeBlocked: upgradeBlockedDbName => set({ upgradeBlockedDbName }),
  clearUpgradeBlocked: name =>
    set(guard => (guard.upgradeBlockedDbName === name ? { upgradeBlockedDbName: null } : guard)),
}))

export class DbSchemaTooNewError extends Error {
  override readonly name = 'DbSchemaTooNewError'

  constructor(
    readonly dbName: string,
    cause: unknown,
  ) {
    super(`IndexedDB database "${dbName}" was created by a newer version of Parlane`, { cause })
  }
}
