/*
 * Follows stored settings from what was written to a valid record. The first tests cover the
 * version that travels among the fields, then the merge for records of the present version and the
 * migration for all others. The rest feed damaged records to repairSettings, which calls one of
 * those two functions in a loop and drops one fault per round until validation passes. They check
 * both what survives and which paths are named as dropped.
 */
import { expect, test } from 'vitest'
import { createDefaultSettings } from '../../../shared/settings/default-settings'
import {
  decodePersistedSettings,
  encodePersistedSettings,
  mergeSettingsWithDefaults,
  migrateSettings,
  repairSettings,
  SETTINGS_PERSIST_VERSION,
} from './stored-settings'

const defaults = createDefaultSettings()

test('the version is stored beside the settings', () => {
  // The trip through JSON loses fields that are undefined, as real storage would; toEqual treats
  // those as equal to missing ones.
  const stored = JSON.parse(JSON.stringify(encodePersistedSettings(defaults)))
  expect(stored).toMatchObject({ __version: SETTINGS_PERSIST_VERSION, fontSize: 14 })
  const decoded = decodePersistedSettings(stored)
  expect(decoded?.version).toBe(SETTINGS_PERSIST_VERSION)
  expect(mergeSettingsWithDefaults(decoded?.settings)).toEqual(defaults)
})

// A record without a usable number counts as version 0, so every migration step applies to it; the
// text '6' is no number. A newer version such as 7 is kept as it is. What isn't a record at all
// gives undefined rather than version 0.
test.each([
  [{}, 0],
  [{ __version: '6' }, 0],
  [{ __version: 7 }, 7],
  [[], undefined],
  [null, undefined],
  ['{}', undefined],
])('%j has version %s', (value, version) => expect(decodePersistedSettings(value)?.version).toBe(version))

test('stored settings lie over the defaults, lists whole and records key by key', () => {
  const server = { id: 'a', name: 'A', enabled: true, transport: { type: 'http', url: 'http://a.test' } }
  const merged = mergeSettingsWithDefaults({
    customProviders: [],
    providers: { mine: { apiKey: 'k' }, orvenna: { apiKey: 'o' } },
    mcp: { servers: [server] },
    interfaceColorPresets: { 0: 'not a list' },
  })
  // The orvenna entry keeps the fields of its default and only gains the key, while the list of
  // servers replaces the default list. The list of built-in servers, which was not stored, is
  // filled in beside it.
  expect(merged).toMatchObject({
    customProviders: [],
    providers: { mine: { apiKey: 'k' }, orvenna: { ...defaults.providers?.orvenna, apiKey: 'o' } },
    mcp: { servers: [server], enabledBuiltinServers: [] },
    // Not a list, so the record is invalid and stays as it was merged.
    interfaceColorPresets: { 0: 'not a list' },
  })
})

// Most cases sit on either side of a step's last version. Version 0 still renames the misspelt
// shortcut, but version 1 ignores it and keeps the default "Enter". Version 5.5 is no integer, so
// no versioned step runs, yet a missing document parser is filled in at any version.
test.each([
  // [what the build wrote, its version, whether this is a desktop, what it means now]
  [{ shortcuts: { inpubBoxSendMessage: 'Ctrl+Enter' } }, 0, true, { shortcuts: { inputBoxSendMessage: 'Ctrl+Enter' } }],
  [{ shortcuts: { inpubBoxSendMessage: 'Ctrl+Enter' } }, 1, true, { shortcuts: { inputBoxSendMessage: 'Enter' } }],
  [{ skills: null }, 2, true, { skills: defaults.skills }],
  [
    { skills: { enabledSkillNames: [], builtinDefaultsInitialized: true } },
    6,
    true,
    { skills: { enabledSkillNames: [], appliedDefaultBuiltinSkillNames: ['parlane-product-info'] } },
  ],
  [
    { skills: { enabledSkillNames: ['pdf'] } },
    6,
    true,
    { skills: { builtinDefaultsInitialized: false, appliedDefaultBuiltinSkillNames: [] } },
  ],
  [
    { extension: { documentParser: { type: 'none' } } },
    4,
    false,
    { extension: { documentParser: { type: 'parlane-ai' } } },
  ],
  [{ extension: { documentParser: { type: 'none' } } }, 4, true, { extension: { documentParser: { type: 'none' } } }],
  [{ extension: { documentParser: { type: 'none' } } }, 5, false, { extension: { documentParser: { type: 'none' } } }],
  [{}, 5, true, { extension: { documentParser: { type: 'local' } } }],
  [{}, 5.5, false, { extension: { documentParser: { type: 'parlane-ai' } } }],
  [{ mcp: { enabledBuiltinServers: ['a', 'sequentialthinking'] } }, 5, true, { mcp: { enabledBuiltinServers: ['a'] } }],
  [
    { mcp: { enabledBuiltinServers: ['sequentialthinking'] } },
    7,
    true,
    { mcp: { enabledBuiltinServers: ['sequentialthinking'] } },
  ],
])('%j of version %s (desktop: %s) becomes %j', (stored, version, isDesktopLike, expected) => {
  expect(migrateSettings(stored, version, isDesktopLike)).toMatchObject(expected)
})

test('a migration refuses what it cannot read', () => {
  // The throw comes from the final parse, and repairSettings depends on it: the paths in that
  // error tell it what to drop.
  expect(() => migrateSettings({ theme: 'pink' }, 3, true)).toThrow()
})

test('a repair takes out what is wrong, names it and keeps the rest', () => {
  const http = { type: 'http', url: 'http://a.test' }
  const server = (id: string, transport: unknown) => ({ id, name: id, enabled: true, transport })
  const stored = {
    fontSize: 20,
    theme: 'pink',
    providers: { openai: { apiKey: 'secret', models: [{ modelId: 'm' }, {}] }, broken: null },
    customProviders: [
      { id: 'nameless', isCustom: true },
      { id: 'mine', name: 'Mine', isCustom: true },
    ],
    shortcuts: { quickToggle: 'F1', newChat: 'mod+j' },
    extension: { webSearch: { tavilyApiKey: 'secret', queritMaxResults: '9' } },
    mcp: {
      servers: [
        server('typeless', {}),
        server('a', http),
        server('missing', undefined),
        server('b', { ...http, headers: { good: 'h', bad: 1 } }),
        server('c', http),
      ],
    },
  }
  const { settings, dropped } = repairSettings(stored, mergeSettingsWithDefaults)

  // Faults are taken last first, so the names don't come in reading order and are sorted here.
  // That order also keeps the numbers true to the stored list: the header of server 3 goes first,
  // then server 2, then server 0, and no removal shifts a place that is still to be named.
  expect([...dropped].sort()).toEqual([
    'customProviders.0',
    'extension.webSearch.queritMaxResults',
    'mcp.servers.0',
    'mcp.servers.2',
    'mcp.servers.3.transport.headers.bad',
    'providers.broken',
    'providers.openai.models.1',
    'shortcuts.quickToggle',
    'theme',
  ])
  // A dropped field with a default falls back to it, as the text '9' does to 5, because the merge
  // runs again on the shortened record.
  expect(settings).toMatchObject({
    fontSize: 20,
    theme: defaults.theme,
    providers: { openai: { apiKey: 'secret', models: [{ modelId: 'm' }] } },
    customProviders: [{ id: 'mine' }],
    shortcuts: { quickToggle: defaults.shortcuts.quickToggle, newChat: 'mod+j' },
    extension: { webSearch: { tavilyApiKey: 'secret', queritMaxResults: 5 } },
  })
  expect(settings.mcp.servers.map(({ id }) => id)).toEqual(['a', 'b', 'c'])
  // Server b stood at place 3 and is at 1 now that two before it are gone; it lost only the bad
  // header.
  expect(settings.mcp.servers[1]?.transport).toEqual({ ...http, headers: { good: 'h' } })
})

test.each<[string, object, string, object]>([
  [
    'sign-in of an MCP server',
    { mcp: { oauth: { bad: { tokens: 1 }, good: { codeVerifier: 'v' } } } },
    'mcp.oauth.bad.tokens',
    { mcp: { oauth: { bad: {}, good: { codeVerifier: 'v' } } } },
  ],
  [
    'model of an own provider',
    { customProviders: [{ id: 'a', name: 'A', isCustom: true, defaultSettings: { models: [{}, { modelId: 'm' }] } }] },
    'customProviders.0.defaultSettings.models.0',
    { customProviders: [{ defaultSettings: { models: [{ modelId: 'm' }] } }] },
  ],
  [
    'hidden model',
    { providers: { a: { excludedModels: ['m', 1, 'n'] } } },
    'providers.a.excludedModels.1',
    { providers: { a: { excludedModels: ['m', 'n'] } } },
  ],
])('a bad %s goes without its neighbours, and is named', (_, stored, place, expected) => {
  const { settings, dropped } = repairSettings({ ...stored }, mergeSettingsWithDefaults)
  // An exact list, so a repair that took a neighbour or the whole holder as well would fail here.
  expect(dropped).toEqual([place])
  expect(settings).toMatchObject(expected)
})

test('a command line is repaired as a whole or not at all', () => {
  const server = (id: string, args: unknown[], env?: object) => {
    return { id, name: id, enabled: true, transport: { type: 'stdio', command: 'rsync', args, env } }
  }
  const servers = [
    server('number', ['--exclude', 5, '/a'], { PORT: 80, DRY: true }),
    server('gap', ['--exclude', null, '/a']),
    server('variable', ['/a'], { DRY: null }),
  ]
  const { settings, dropped } = repairSettings({ mcp: { servers } }, mergeSettingsWithDefaults)
  // Numbers and booleans are turned into text, so the first server loses nothing. A null can't be,
  // and leaving it out would turn "--exclude null /a" into "--exclude /a", which makes the folder
  // the thing to exclude. The fault is therefore cut back to the first three steps of its path,
  // the server itself.
  expect(settings.mcp.servers).toEqual([server('number', ['--exclude', '5', '/a'], { PORT: '80', DRY: 'true' })])
  expect([...dropped].sort()).toEqual(['mcp.servers.1', 'mcp.servers.2'])
})

test('a server whose arguments or address can not be opened stays in its place, empty and off', () => {
  const server = (id: string, transport: object) => ({ id, name: id, enabled: true, transport })
  const whole = server('whole', { type: 'stdio', command: 'run', args: [] })
  const locked = [server('program', { type: 'stdio', command: 'npx' }), server('service', { type: 'http' })]
  const { settings, dropped } = repairSettings({ mcp: { servers: [...locked, whole] } }, mergeSettingsWithDefaults)
  // Nothing counts as a fault: the missing args or url is filled with an empty one before
  // validation, and the server is switched off. The third server has an args key, though an empty
  // one, so it stays on.
  expect(dropped).toEqual([])
  expect(settings.mcp.servers).toEqual([
    { ...locked[0], enabled: false, transport: { type: 'stdio', command: 'npx', args: [] } },
    { ...locked[1], enabled: false, transport: { type: 'http', url: '' } },
    whole,
  ])
})

test('whatever stands in a field, the settings load', () => {
  const wrong = [null, 0, '', 'x', [], [null], {}, { x: null }, true]
  for (const field of Object.keys(defaults)) {
    for (const value of wrong) {
      // Version 0 on a desktop lets every versioned step for desktops meet the bad value. A step
      // that threw anything but a validation error would end the repair and fail the test.
      for (const bringForward of [mergeSettingsWithDefaults, (stored: object) => migrateSettings(stored, 0, true)]) {
        const { settings } = repairSettings({ fontSize: 20, [field]: value }, bringForward)
        // When the field is fontSize itself, the bad value has replaced the 20, so that round only
        // checks that loading doesn't throw.
        if (field !== 'fontSize') expect(settings.fontSize, `${field} of ${JSON.stringify(value)}`).toBe(20)
      }
    }
  }
})
