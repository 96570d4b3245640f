// From what is stored to a valid settings record, whatever build wrote it and whatever has happened to it since.
import { mergeWith } from 'es-toolkit'
import { z } from 'zod'
import { isRecord } from '../../../shared/records'
import { createDefaultSettings } from '../../../shared/settings/default-settings'
import {
  createDefaultSkillSettings,
  type DocumentParserConfig,
  type Settings,
  SettingsSchema,
} from '../../../shared/settings/settings'
import { SettingsEntriesSchema } from './settings-update'

/** Raise it together with a new step in `migrateSettings`. */
export const SETTINGS_PERSIST_VERSION = 6

/** A record that no schema has seen yet. */
type StoredRecord = Readonly<Record<string, unknown>>

export interface PersistedSettings {
  version: number
  settings: StoredRecord
}

/** The version stands among the settings, where the main process reads past it. */
export function encodePersistedSettings(settings: Settings): StoredRecord {
  return { ...settings, __version: SETTINGS_PERSIST_VERSION }
}

export function decodePersistedSettings(value: unknown): PersistedSettings | undefined {
  if (!isRecord(value)) return undefined
  const { __version: version, ...settings } = value
  return { version: typeof version === 'number' && Number.isFinite(version) ? version : 0, settings }
}

/** For a record of the present version. One that stays invalid comes back as merged. */
export function mergeSettingsWithDefaults(stored: unknown): StoredRecord {
  const merged = mergeOverDefaults(stored)
  const checked = SettingsSchema.safeParse(merged)
  return checked.success ? checked.data : merged
}

/** For a record of any other version, newer ones included. Throws when the result is invalid. */
export function migrateSettings(stored: unknown, version: number, isDesktopLike: boolean): Settings {
  const settings = mergeOverDefaults(stored)
  const isUpTo = (last: number) => Number.isInteger(version) && version >= 0 && version <= last

  if (isUpTo(0) && isRecord(settings.shortcuts)) {
    const { inpubBoxSendMessage, inpubBoxSendMessageWithoutResponse, ...shortcuts } = settings.shortcuts
    settings.shortcuts = {
      ...shortcuts,
      inputBoxSendMessage: inpubBoxSendMessage || shortcuts.inputBoxSendMessage,
      inputBoxSendMessageWithoutResponse:
        inpubBoxSendMessageWithoutResponse || shortcuts.inputBoxSendMessageWithoutResponse,
    }
  }
  if (isUpTo(2)) {
    settings.skills = isRecord(settings.skills)
      ? { ...settings.skills, translationEnabled: settings.skills.translationEnabled ?? true }
      : createDefaultSkillSettings()
  }
  if (isRecord(settings.extension)) {
    const parser = settings.extension.documentParser
    const isNone = isRecord(parser) && parser.type === 'none'
    if (!parser || (isUpTo(4) && !isDesktopLike && isNone)) {
      settings.extension = { ...settings.extension, documentParser: getDefaultDocumentParser(isDesktopLike) }
    }
  }
  if (isUpTo(5) && isRecord(settings.mcp) && Array.isArray(settings.mcp.enabledBuiltinServers)) {
    const enabledBuiltinServers = settings.mcp.enabledBuiltinServers.filter(id => id !== 'sequentialthinking')
    settings.mcp = { ...settings.mcp, enabledBuiltinServers }
  }
  return SettingsSchema.parse(settings)
}

export function getDefaultDocumentParser(isDesktopLike: boolean): DocumentParserConfig {
  return { type: isDesktopLike ? 'local' : 'parlane-ai' }
}

export interface RepairedSettings {
  settings: Settings
  /** What had to go, as paths such as "mcp.servers.2"; never the values, since some are secrets. */
  dropped: string[]
}

/**
 * Brings a stored record forward and, as long as validation refuses it, drops just the field or list entry at fault.
 * `bringForward` is one of the two functions above.
 */
export function repairSettings(
  stored: StoredRecord,
  bringForward: (stored: StoredRecord) => unknown,
): RepairedSettings {
  let record = stored
  let dropped: string[] = []
  for (;;) {
    try {
      SettingsEntriesSchema.parse(record)
      return { settings: SettingsSchema.parse(bringForward(record)), dropped }
    } catch (error) {
      // The last fault first: what goes from a list then leaves the places before it as they were.
      const fault = error instanceof z.ZodError ? error.issues.at(-1) : undefined
      const path = findStoredPath(record, fault?.path ?? [])
      if (!path.length) throw error
      record = withoutPlace(record, path)
      const name = path.join('.')
      dropped = [...dropped.filter(earlier => !earlier.startsWith(`${name}.`)), name]
    }
  }
}

/**
 * The part of a path that exists: where a field is missing, the entry that should hold it is at fault. So is an MCP
 * server with a bad word in its command line, which would do something else without it.
 */
function findStoredPath(record: StoredRecord, path: readonly PropertyKey[]): string[] {
  if (path[0] === 'mcp' && ['args', 'env'].includes(String(path[4]))) return path.slice(0, 3).map(String)
  const found: string[] = []
  let place: unknown = record
  for (const key of path.map(String)) {
    if (typeof place !== 'object' || place === null || !Object.hasOwn(place, key)) break
    found.push(key)
    place = Reflect.get(place, key)
  }
  return found
}

function withoutPlace(record: StoredRecord, path: readonly string[]): StoredRecord {
  const copy = structuredClone(record)
  const key = path.at(-1) ?? ''
  const holder = path.slice(0, -1).reduce<object>((place, step) => Reflect.get(place, step), copy)
  if (Array.isArray(holder)) holder.splice(Number(key), 1)
  else Reflect.deleteProperty(holder, key)
  return copy
}

/** Records merge key by key; lists are the user's as a whole, never joined by position. */
function mergeOverDefaults(stored: unknown): Record<string, unknown> {
  const record = isRecord(stored) ? stored : {}
  const settings = mergeWith(createDefaultSettings(), record, (standard, value) =>
    Array.isArray(standard) || Array.isArray(value) ? value : undefined,
  )
  if (isRecord(record.skills)) {
    const { builtinDefaultsInitialized: isInitialized = false, appliedDefaultBuiltinSkillNames } = record.skills
    // Written before anybody kept a list of them, when one skill was on by default. Those that have come since are still
    // to be switched on.
    const applied = appliedDefaultBuiltinSkillNames ?? (isInitialized ? ['parlane-product-info'] : [])
    Object.assign(settings.skills, {
      builtinDefaultsInitialized: isInitialized,
      appliedDefaultBuiltinSkillNames: applied,
    })
  }
  const { mcp } = settings
  if (!isRecord(mcp) || !Array.isArray(mcp.servers)) return settings
  return { ...settings, mcp: { ...mcp, servers: mcp.servers.map(keepUnreadableServer) } }
}

/** Arguments and addresses hold keys. Without the one that opens them a server stays in its place, empty and off. */
function keepUnreadableServer(server: unknown): unknown {
  if (!isRecord(server) || !isRecord(server.transport)) return server
  const { transport } = server
  const missing = transport.type === 'http' ? { url: '' } : transport.type === 'stdio' ? { args: [] } : {}
  if (Object.keys(missing).every(name => name in transport)) return server
  return { ...server, enabled: false, transport: { ...missing, ...transport } }
}
