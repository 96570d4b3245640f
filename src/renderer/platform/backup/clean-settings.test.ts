import { expect, test } from 'vitest'
import { SECRET, settingsWithSecrets } from '../../../../tests/services/settings-with-secrets'
import { cleanSettingsForBackup } from './clean-settings'

test.each([
  ['https://token@example.com/v1', 'https://example.com/v1'],
  [' me:word@example.com', ' example.com'],
  ['https://example.com:80/@me', 'https://example.com:80/@me'],
  ['Contact:me@example.com when you are lost', 'Contact:me@example.com when you are lost'],
])('%s leaves as %s', (text, left) => expect(cleanSettingsForBackup({ text }, false)).toEqual({ text: left }))

test('settings leave without any secret, and with all else', () => {
  const before = structuredClone(settingsWithSecrets)
  const cleaned = cleanSettingsForBackup(settingsWithSecrets, false)
  expect(JSON.stringify(cleaned)).not.toContain(SECRET)
  expect(cleaned).toMatchObject({
    fontSize: 15,
    providers: { openai: { apiHost: 'https://models.example.com/v1' }, bedrock: { region: 'eu-north-1' } },
    customProviders: [{ name: 'Mine', defaultSettings: { apiHost: 'mine.example.com' } }],
    proxy: 'socks5://127.0.0.1:9',
    extension: { documentParser: { type: 'local' } },
    mcp: {
      servers: [
        {
          transport: {
            command: 'npx',
            args: ['-y', 'mcp-server-tides', '--port', '8080', '--token', '', '--password='],
          },
        },
        { transport: { url: 'https://tides.example.com/mcp?key=' } },
      ],
    },
  })
  expect(settingsWithSecrets).toEqual(before)
  expect(cleanSettingsForBackup(settingsWithSecrets, true)).toEqual(before)
})
