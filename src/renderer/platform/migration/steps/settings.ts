// The steps that bring the settings forward, and with them what each chat has chosen.
import { omit } from 'es-toolkit'
import { ORVENNA_PROVIDER } from '../../../../shared/providers/orvenna'
import { ModelProviderEnum } from '../../../../shared/providers/provider-records'
import { OLDER_KEY_FIELDS } from '../../../../shared/settings/settings-secrets'
import { getLogger } from '../../logging/logger'
import { StorageKey, StorageKeyGenerator } from '../../storage/storage-keys'
import { LEGACY_PROVIDER_MODEL_KEYS, migrateLegacyProviderSettings } from '../legacy-provider-settings'
import type { MigrationData } from './migration-step'

type Fields = Readonly<Record<string, unknown>>
type LegacySession = Fields & { id?: string; type?: string; settings?: Fields | null }

const log = getLogger('migration')

/** Gives providers records of their own, and has each chat name its provider and model. */
export async function migrate_9_to_10(data: MigrationData): Promise<boolean> {
  const settings = await data.getData<Fields | null>(StorageKey.Settings, null)
  // Without stored settings the chats are still brought forward, on their own choices and the
  // fixed defaults.
  await migrateSessions(data, settings ?? {}) // first, as they need the old settings
  if (settings && !isMigrated(settings)) {
    const { providers, customProviders } = migrateLegacyProviderSettings(settings)
    const others = omit(settings, OLDER_KEY_FIELDS)
    // The new records and the removal of the older key fields go into the same write. Were the
    // fields removed first, an interrupted run would leave no keys to build the providers from.
    await data.setData(StorageKey.Settings, {
      ...others,
      providers,
      customProviders: [ORVENNA_PROVIDER, ...customProviders],
    })
    log.info('migrate settings done')
  }
  log.info('migrate_9_to_10, done')
  return true
}

/** By a run that was interrupted: a second one would find no keys any more. */
const isMigrated = (settings: Fields) => 'providers' in settings && !OLDER_KEY_FIELDS.some(name => name in settings)

/**
 * Tells a chat that an earlier run has rewritten, since migrateSessionSettings sets both names.
 * The name alone decides, so a modelId that is present but undefined counts too.
 */
const hasModelOfItsOwn = ({ settings }: LegacySession) => ['provider', 'modelId'].some(name => name in (settings ?? {}))

/**
 * Needs the settings in their older form, with aiProvider and the model fields. The rewritten
 * chats are collected and handed to setAll together at the end.
 */
async function migrateSessions(data: MigrationData, settings: Fields): Promise<void> {
  const entries = await data.getData<{ id: string; name: string }[]>(StorageKey.ChatSessionsList, [])
  log.info(`migrate_9_to_10, chatSessionList: ${entries.length}`)
  const sessions: Record<string, LegacySession> = {}
  for (const [index, { id, name }] of entries.entries()) {
    const place = `migrate session [${index + 1}/${entries.length}] settings`
    const key = StorageKeyGenerator.session(id)
    const session = await data.getData<LegacySession | null>(key, null)
    if (!session?.id || hasModelOfItsOwn(session)) continue
    // A chat that fails here is logged and left as it was stored, and the others go on. Reading
    // lies outside the try, so a failed read ends the step before any chat is written.
    try {
      sessions[key] = { ...session, settings: migrateSessionSettings(session, settings) }
      log.info(`${place} done`)
    } catch (error) {
      log.error(`${place} failed, ${name}`, error)
    }
  }
  await data.setAll(sessions)
  log.info('migrate sessions settings done')
}

/** The chat's own choices, else those that counted for all. */
function migrateSessionSettings({ type, settings: own }: LegacySession, common: Fields): Fields {
  if (type === 'chat') {
    // Only null and undefined give way to the common value: a chat's temperature of 0 stays 0 even
    // if the common one is 0.7.
    const choose = (name: string) => own?.[name] ?? common[name]
    const provider = choose('aiProvider')
    // The older settings kept the model in a field that depends on the provider. A provider
    // without an entry here leaves modelId undefined.
    const modelField = LEGACY_PROVIDER_MODEL_KEYS[String(provider)]
    return {
      provider,
      modelId: modelField && choose(modelField),
      maxContextMessageCount: choose('maxContextMessageCount'),
      temperature: choose('temperature'),
      topP: choose('topP'),
    }
  }
  // Reached by every type but chat, and by sessions without one. The provider comes from the
  // common settings alone, while an own imageGenerateNum of 1 stays 1 and a missing one becomes 3.
  return {
    provider: PICTURE_PROVIDERS.includes(common.aiProvider) ? common.aiProvider : ModelProviderEnum.ParlaneAI,
    modelId: 'DALL-E-3',
    imageGenerateNum: own?.imageGenerateNum ?? 3,
    dalleStyle: own?.dalleStyle ?? 'vivid',
  }
}

/**
 * Typed as unknown so that includes accepts an aiProvider whose type has not been checked.
 */
const PICTURE_PROVIDERS: readonly unknown[] = [
  ModelProviderEnum.ParlaneAI,
  ModelProviderEnum.OpenAI,
  ModelProviderEnum.Azure,
]

/** Texts were a little larger than today. */
export async function migrate_10_to_11(data: MigrationData): Promise<boolean> {
  const settings = await data.getData<Fields | null>(StorageKey.Settings, null)
  if (settings) {
    // Only exactly 16 becomes 14; a size of 15 or 18 is kept. A second run finds 14 and leaves it.
    await data.setData(StorageKey.Settings, {
      ...settings,
      fontSize: settings.fontSize === 16 ? 14 : settings.fontSize,
    })
  }
  log.info('migrate_10_to_11, done')
  return false
}
