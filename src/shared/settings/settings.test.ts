import { expect, test } from 'vitest'
import { createDefaultSettings } from './default-settings'
import { resolveInterfaceBrandColors, withColorOpacity } from './interface-colors'
import { resolveCommandApprovalMode, SessionSettingsSchema } from './session-settings'
import { SettingsSchema } from './settings'

/** Validates the default settings with one field replaced. */
function check(field: string, value: unknown) {
  return SettingsSchema.safeParse({ ...createDefaultSettings(), [field]: value })
}

test('default settings are valid as they are, and each call makes its own', () => {
  const settings = createDefaultSettings()
  expect(SettingsSchema.parse(settings)).toEqual(settings)
  settings.customProviders?.[0]?.defaultSettings?.models?.pop()
  settings.providers?.orvenna?.models?.pop()
  expect(createDefaultSettings().customProviders?.[0]?.defaultSettings?.models).toHaveLength(10)
  expect(createDefaultSettings().providers?.orvenna?.models).toHaveLength(10)
})

test.each([
  ['compactionThreshold', 0.95],
  ['theme', 3],
  ['language', 'nl'],
  ['shortcuts', null],
  ['mcp', { servers: [{ id: 'a', name: 'a', enabled: true, transport: { type: 'pipe' } }], enabledBuiltinServers: [] }],
])('a wrong %s fails the record', (field, value) => expect(check(field, value).success).toBe(false))

const { shortcuts, skills, interfaceColors } = createDefaultSettings()
const { light, dark } = interfaceColors

test.each([
  ['backgroundImageOpacity', 1.5, 0.16],
  ['fontSize', 'large', 14],
  ['messageLayout', 'wide', 'bubble'],
  ['maxTokens', 2.5, undefined],
  ['customProviders', [{ id: 'mine', name: 'Mine' }], undefined],
  ['providers', { mine: { apiKey: 1, apiHost: 'http://a.test' } }, { mine: { apiHost: 'http://a.test' } }],
  [
    'interfaceColors',
    { light: { ...light, brand: undefined, backgroundPrimary: '#ABCDEF' }, dark },
    { light: { ...light, backgroundPrimary: '#ABCDEF' }, dark },
  ],
  [
    'interfaceColors',
    { light: { ...light, backgroundPrimary: '#ABCDEF', backgroundTertiary: 'red' }, dark },
    interfaceColors,
  ],
  ['extension', { webSearch: { provider: 'other' } }, { webSearch: { provider: 'build-in' } }],
  // What once started a new picture chat starts a new thread now.
  ['shortcuts', { ...shortcuts, messageListRefreshContext: 'mod+r', newPictureChat: 'mod+shift+n' }, shortcuts],
  ['skills', null, skills],
  ['skills', {}, { ...skills, builtinDefaultsInitialized: false }],
  ['noSuchField', 1, undefined],
])('%s %j reads as %j', (field, value, expected) => {
  const { data } = check(field, value)
  expect(data).toBeDefined()
  expect(Object.entries(data ?? {}).find(([name]) => name === field)?.[1]).toEqual(expected)
})

test('settings of one session keep what is right beside what is wrong', () => {
  const snapshot = {
    version: 1,
    soul: '',
    memories: [],
    workspaceInstructions: '',
    workspaceDirectories: [],
    capturedAt: 5,
  }
  const stored = {
    stream: 'yes',
    dalleStyle: 'bright',
    imageGenerateNum: 'two',
    providerOptions: { google: {} },
    agentMode: { value: 'on', locked: false },
    sessionPromptContextSnapshot: { ...snapshot, agentToolContractVersion: 3 },
  }
  const settings = SessionSettingsSchema.parse(stored)
  expect(settings).toEqual({
    stream: true,
    dalleStyle: 'vivid',
    imageGenerateNum: 1,
    sessionPromptContextSnapshot: snapshot,
  })
  expect(SessionSettingsSchema.parse({})).toEqual({})
})

test.each([
  [{}, 'smart'],
  [{ agentFullAccess: true }, 'full_access'],
  [{ agentFullAccess: true, commandApprovalMode: 'always_ask' as const }, 'always_ask'],
])('commands under %j are approved by "%s"', (settings, mode) =>
  expect(resolveCommandApprovalMode(settings)).toBe(mode),
)

test('white never becomes the brand colour that is drawn', () => {
  const chosen = { light: { ...light, brand: '#FFFFFF' }, dark: { ...dark, brand: '#123456' } }
  expect(resolveInterfaceBrandColors(chosen)).toEqual({ light, dark: chosen.dark })
})

test.each([
  [0.6, '#12345699'],
  [0.01, '#12345603'],
  [-1, '#12345600'],
  [7, '#123456ff'],
])('opacity %d gives %s', (opacity, color) => expect(withColorOpacity('#123456', opacity)).toBe(color))
