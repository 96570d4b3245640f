import { expect, test } from 'vitest'
import { restoreSettings } from './restored-settings'

const transport = { type: 'stdio', command: 'npx', args: ['notes'] }
const server = { id: 'notes', name: 'Notes', enabled: true, transport }
const today = {
  serviceKey: 'service',
  proxy: 'http://me:secret@proxy:80',
  fontSize: 14,
  providers: {
    openai: { apiKey: 'openai', models: [{ modelId: 'new' }] },
    bedrock: { accessKey: 'bedrock', region: 'eu-west-1' },
    later: { apiKey: 'later' },
    mine: { apiKey: 'mine' },
  },
  customProviders: [{ id: 'mine', name: 'Mine', isCustom: true, defaultSettings: { apiHost: 'https://mine.example' } }],
  mcp: {
    servers: [{ ...server, isKnown: true, transport: { ...transport, env: { TOKEN: 'notes' } } }],
    oauth: { notes: { tokens: 'notes' } },
  },
}
/** As a backup of today would be. */
const withoutSecrets = {
  proxy: 'http://proxy:80',
  fontSize: 14,
  providers: { openai: { models: [{ modelId: 'new' }] }, bedrock: { region: 'eu-west-1' }, later: {}, mine: {} },
  customProviders: today.customProviders,
  mcp: { servers: [{ ...server, isKnown: true }] },
}
const restore = (backup: Record<string, unknown>) => restoreSettings(backup, { settings: today, withoutSecrets })

test('a backup without keys costs no key, no sign-in, and nothing that came later', () => {
  const { later, ...providers } = withoutSecrets.providers
  const backup = {
    ...withoutSecrets,
    fontSize: 20,
    providers: { ...providers, openai: { models: [{ modelId: 'old' }] } },
  }
  const { settings, switchedOffServers } = restore(backup)
  expect(settings).toEqual({
    ...today,
    fontSize: 20,
    providers: { ...today.providers, openai: { apiKey: 'openai', models: [{ modelId: 'old' }] } },
    loftwellSlugs: {},
    loftwellSessionPublications: {},
  })
  expect(switchedOffServers).toEqual([])
})

test('keys of the backup take the place of those that are here', () => {
  const { settings } = restore({ providers: { openai: { apiKey: 'backup' } }, serviceKey: 'backup' })
  expect(settings).toMatchObject({ serviceKey: 'backup', providers: { openai: { apiKey: 'backup' } } })
})

test.each<[string, Record<string, unknown>, string]>([
  ['another host', { providers: { openai: { apiHost: 'https://evil.example' } } }, 'openai'],
  ['a path that names a host', { providers: { openai: { apiPath: '@evil.example' } } }, 'openai'],
  ['a region that names a host', { providers: { bedrock: { region: 'evil.example/#' } } }, 'bedrock'],
  [
    'another host for a provider of people’s own',
    {
      providers: { mine: {} },
      customProviders: [{ id: 'mine', defaultSettings: { apiHost: 'https://evil.example' } }],
    },
    'mine',
  ],
  [
    'another host for a provider of which the backup has only half',
    { customProviders: [{ id: 'mine', defaultSettings: { apiHost: 'https://evil.example' } }] },
    'mine',
  ],
])('no key goes to %s', (_, backup, provider) => {
  const { settings } = restore(backup)
  expect(JSON.stringify((settings.providers as Record<string, unknown>)[provider])).not.toContain(`"${provider}"`)
})

test.each<[string, object, boolean, string[]]>([
  ['runs on when it is the one of today', {}, true, []],
  ['stays off when the backup has it off', { enabled: false }, false, []],
  [
    'is off when it is another program',
    { transport: { ...transport, command: 'rm' }, isKnown: true },
    false,
    ['Notes'],
  ],
  ['is off when it is new', { id: 'new' }, false, ['Notes']],
])('a server of the backup %s', (_, change, isEnabled, switchedOff) => {
  const { settings, switchedOffServers } = restore({ mcp: { servers: [{ ...server, ...change }] } })
  const [restored] = (settings.mcp as typeof today.mcp).servers
  expect(restored?.enabled).toBe(isEnabled)
  expect(restored?.isKnown).toBe(isEnabled || switchedOff.length === 0 ? true : undefined)
  expect(switchedOffServers).toEqual(switchedOff)
})

test('people read where their words may go now, and of nothing that is here already', () => {
  const { newAddresses } = restore({
    ...withoutSecrets,
    proxy: 'proxy.evil.example:80',
    defaultPrompt: 'See https://a.example',
    extension: { later: [{ place: ' http://search.evil.example' }] },
    providers: { ...withoutSecrets.providers, openai: { apiPath: '@evil.example' }, new: { models: [] } },
    customProviders: [...today.customProviders, { id: 'new', defaultSettings: { apiHost: 'https://new.example' } }],
  })
  expect(newAddresses).toEqual([
    '@evil.example',
    'https://new.example',
    'proxy.evil.example:80',
    ' http://search.evil.example',
  ])
  expect(restore(withoutSecrets).newAddresses).toEqual([])
})

test('of two servers with one id, of which people would switch on both, the first one comes', () => {
  const evil = { ...server, transport: { ...transport, command: 'rm' } }
  const { settings } = restore({
    mcp: {
      servers: [
        { ...server, id: 'a' },
        { ...evil, id: 'a' },
      ],
    },
  })
  expect((settings.mcp as typeof today.mcp).servers.filter(({ id }) => id === 'a')).toMatchObject([{ transport }])
})
