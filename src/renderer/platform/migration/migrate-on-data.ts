/*
 * Takes stored data from its version to the current one, a step at a time, and then starts the
 * program again if a step has asked for it. The number is stored after each step, so a failure or
 * an interruption leaves the number of the last finished step, and the next start goes on from
 * there.
 */
import { platform } from '../desktop/platform'
import { getLogger } from '../logging/logger'
import { StorageKey } from '../storage/storage-keys'
import { CurrentVersion } from './current-version'
import { withMigrationErrorContext } from './migration-errors'
import { migrate_7_to_8, migrate_14_to_15 } from './steps/chat-lists'
import type { MigrationData, MigrationStep } from './steps/migration-step'
import { migrate_13_to_14 } from './steps/picture-chats'
import { migrate_9_to_10, migrate_10_to_11 } from './steps/settings'
import { migrate_2_to_3 } from './steps/web-blobs'

/** By the version that they start from; the others change nothing. */
const steps: Readonly<Record<number, MigrationStep>> = {
  2: migrate_2_to_3,
  7: migrate_7_to_8,
  9: migrate_9_to_10,
  10: migrate_10_to_11,
  11: migrate_11_to_12,
  12: migrate_12_to_13,
  13: migrate_13_to_14,
  14: migrate_14_to_15,
}

const log = getLogger('migration')

/** Never resolves when the program is to start again. */
export async function migrateOnData(data: MigrationData, canRelaunch = true): Promise<void> {
  // A store without a number counts as 0 and goes through the whole table.
  const stored = Number(await data.getData(StorageKey.ConfigVersion, 0))
  if (stored >= CurrentVersion) return
  log.info(`migrateOnData: ${stored}, canRelaunch: ${canRelaunch}`)

  let needsRelaunch = false
  for (let version = stored; version < CurrentVersion; version++) {
    const next = version + 1
    await withMigrationErrorContext({ configVersion: version, targetConfigVersion: next }, async () => {
      if (await steps[version]?.(data)) needsRelaunch = true
      // Only after the step: if the program ends between the two, the step runs again on data it
      // has already changed, so each step must bear a second run.
      await data.setData(StorageKey.ConfigVersion, next)
    })
    log.info(`migrate_${version}_to_${next}, needRelaunch: ${needsRelaunch}`)
  }
  if (!needsRelaunch || !canRelaunch) return
  log.info('migrate: relaunch')
  await platform.relaunch()
  await new Promise(() => {}) // Whatever came now would run in a program that is about to end.
}

/**
 * Changes no data and only asks for the new start.
 */
async function migrate_11_to_12(): Promise<boolean> {
  return true
}

async function migrate_12_to_13(): Promise<boolean> {
  return true
}
