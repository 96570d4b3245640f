import { randomBytes } from 'node:crypto'
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, describe, expect, onTestFinished, test } from 'vitest'
import { createDefaultSettings } from '../../shared/settings/default-settings'
import { SecretBox } from './secret-box'
import { getSettings } from './settings'
import { openStore, Store } from './store'

const key = randomBytes(32)
const otherKey = randomBytes(32)
let folder: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'parlane-store-'))
  onTestFinished(() => rmSync(folder, { recursive: true, maxRetries: 5 }))
})

/** Opens the folder as the next start does. */
const open = (keys = [key]) => new Store(folder, new SecretBox(keys))

const config = () => readFileSync(join(folder, 'config.json'), 'utf8')

describe('secrets', () => {
  const settings = {
    theme: 1,
    memoryStateToken: 'plain-state',
    serviceKey: 'SECRET-service',
    providers: {
      orvenna: { apiKey: 'SECRET-1', apiHost: 'https://a.example', models: [{ modelId: 'm' }] },
      bedrock: { accessKey: 'SECRET-2', secretKey: 'SECRET-3', sessionToken: 'SECRET-4', region: 'eu' },
      claude: { apiKey: '', oauth: { accessToken: 'SECRET-5', extra: { account: 'SECRET-6' } } },
    },
    customProviders: [
      { id: 'one', defaultSettings: { apiKey: 'SECRET-7' } },
      { id: 'two', defaultSettings: { apiHost: 'me:SECRET-20@d.example/v1' } },
    ],
    extension: {
      webSearch: {
        provider: 'bing',
        searxngBaseUrl: 'https://me:SECRET-19@c.example',
        tavilyApiKey: 'SECRET-8',
        bochaApiKey: 'SECRET-9',
        queritApiKey: 'SECRET-10',
      },
      documentParser: { type: 'mineru', mineru: { apiToken: 'SECRET-11' } },
    },
    mcp: {
      servers: [
        {
          id: 'a',
          transport: { type: 'stdio', command: 'run', args: ['--key=SECRET-17'], env: { TOKEN: 'SECRET-12' } },
        },
        {
          id: 'b',
          transport: { type: 'http', url: 'https://b.example?key=SECRET-18', headers: { 'X-Key': 'SECRET-13' } },
        },
      ],
      oauth: { b: { tokens: { access_token: 'SECRET-14' } } },
    },
    loftwellPublishKey: { email: 'ann@example.org', key: 'SECRET-15' },
  }

  test('stand encrypted in every file and are read as they were', async () => {
    const store = open()
    await store.set('settings', settings)
    await store.set('settings-kept-aside', { broken: 'SECRET-16' })
    await store.backups.backup()
    const files = readdirSync(folder).map(name => readFileSync(join(folder, name), 'utf8'))
    expect(files).toHaveLength(2)
    for (const text of files) {
      expect(text).not.toContain('SECRET')
      expect(text).toContain('plain-state')
      expect(text).toContain('https://a.example')
      expect(text).toContain('@d.example/v1')
    }

    const next = open()
    expect(next.get('settings')).toEqual(settings)
    expect(next.get('settings-kept-aside')).toEqual({ broken: 'SECRET-16' })
  })

  test('that an earlier version wrote in clear text are encrypted at the next start, in the copies too', async () => {
    const text = JSON.stringify({ settings })
    writeFileSync(join(folder, 'config.json'), text)
    writeFileSync(join(folder, `config-backup-${new Date().toISOString().replaceAll(':', '_')}.json`), text)
    const store = openStore(folder, [key])
    onTestFinished(() => store.backups.stop())
    expect(store.get('settings')).toEqual(settings)
    await expect
      .poll(() => readdirSync(folder).filter(name => readFileSync(join(folder, name), 'utf8').includes('SECRET')))
      .toEqual([])
  })

  test('whose key is missing read as absent, and stay until a new value comes', async () => {
    await open([otherKey]).set('settings', settings)
    await open([otherKey]).set('settings-kept-aside', { broken: true })

    const locked = open()
    expect(locked.get('settings-kept-aside')).toBeUndefined()
    expect(locked.getAll()).not.toHaveProperty('settings-kept-aside')
    const read = locked.get('settings') as any
    // An address stays with its login, encrypted as it is.
    expect(JSON.stringify(read).replace(/sealed:[\w:-]+@/g, '')).not.toMatch(/SECRET|sealed/)
    expect(read.providers.orvenna).toEqual({ apiHost: 'https://a.example', models: [{ modelId: 'm' }] })

    // The page stores what it read, with one new key, an empty one where it found none, one provider gone and the
    // servers in another order.
    const { bedrock: _, ...providers } = read.providers
    const servers = read.mcp.servers.map(({ transport, ...server }: any) => {
      const empty = transport.type === 'http' ? { url: '' } : { args: [] }
      return { ...server, transport: { ...empty, ...transport } }
    })
    await locked.set('settings', {
      ...read,
      serviceKey: '',
      providers: { ...providers, orvenna: { ...providers.orvenna, apiKey: 'new' } },
      mcp: { ...read.mcp, servers: servers.reverse() },
    })

    const unlocked = open([otherKey, key]).get('settings') as any
    expect(unlocked.providers.orvenna.apiKey).toBe('new')
    expect(unlocked.providers.bedrock).toBeUndefined()
    expect(unlocked.providers.claude).toEqual(settings.providers.claude)
    expect(unlocked.mcp.servers).toEqual([...settings.mcp.servers].reverse())
    expect(unlocked.extension).toEqual(settings.extension)
    expect(unlocked.serviceKey).toBe('SECRET-service')
    expect(open([otherKey, key]).get('settings-kept-aside')).toEqual({ broken: true })
  })

  test('of the page can be opened again, unless they were damaged', async () => {
    const { secrets } = open()
    const sealed = secrets.seal('größer')
    expect(sealed).not.toContain('größer')
    expect(secrets.open(sealed)).toBe('größer')
    expect(secrets.open(`${sealed.slice(0, -2)}AA`)).toBeNull()
    expect(secrets.open('written in clear text')).toBe('written in clear text')
  })
})

describe('the settings file', () => {
  test('keeps what was confirmed; other entries stay as they are', async () => {
    const first = open()
    await first.assign({ configVersion: 15, windowState: { width: 300 } })
    await first.assign({ windowState: null })
    await first.delete('nothing')
    const next = open()
    expect(next.getAll()).toEqual({ configVersion: 15, windowState: null })
    expect(next.get('windowState')).toBeUndefined()
    expect(next.get('constructor')).toBeUndefined()
  })

  test('that is unreadable gives way to its newest readable copy', async () => {
    writeFileSync(join(folder, 'config.json'), '{"configVersion": 1')
    const copy = (time: string, text: string) => writeFileSync(join(folder, `config-backup-${time}.json`), text)
    copy('2026-03-01T08_05_09.123Z', '{"configVersion":2}')
    copy('2026-03-02T08_05_09.123Z', '{"configVersion":3}')
    copy('2026-03-03T08_05_09.123Z', '{"configVer')
    expect(open().get('configVersion')).toBe(3)
    expect(JSON.parse(config())).toEqual({ configVersion: 3 })
  })

  test('that is unreadable and has no copy is put aside', async () => {
    writeFileSync(join(folder, 'config.json'), '{"configVersion": 1')
    const store = open()
    expect(store.getAll()).toEqual({})
    await store.set('configVersion', 2)
    expect(readFileSync(join(folder, 'config-unreadable.json'), 'utf8')).toBe('{"configVersion": 1')
  })

  test('tells who listens what it held before and after', async () => {
    const store = open()
    const seen: unknown[] = []
    const stop = store.onChange((now, before) => seen.push([before.configVersion, now.configVersion]))
    await store.set('configVersion', 1)
    stop()
    await store.set('configVersion', 2)
    expect(seen).toEqual([[undefined, 1]])
  })
})

describe('copies of the settings file', () => {
  const now = new Date(2026, 2, 10, 12, 0)
  const at = (day: number, hour: number, minute: number) => new Date(Date.UTC(2026, 2, day, hour, minute))
  const names = () => readdirSync(folder).filter(name => name.startsWith('config-backup-'))

  test('are made once in ten minutes', async () => {
    const { backups } = open()
    expect(await backups.backup(now)).toBeNull() // there is nothing to copy
    writeFileSync(join(folder, 'config.json'), '{}')
    await backups.runAutomaticPass(now)
    await backups.runAutomaticPass(new Date(now.getTime() + 600_000))
    expect(names()).toHaveLength(1)
    await backups.runAutomaticPass(new Date(now.getTime() + 600_001))
    expect(backups.getBackups().map(({ dateMs }) => dateMs)).toEqual([now.getTime() + 600_001])
  })

  test('thin out: the newest of each hour, then of each day, for thirty days', async () => {
    const { backups } = open()
    const times = {
      tooOld: at(-22, 12, 0),
      dayEarly: at(5, 3, 30),
      dayLate: at(5, 23, 50),
      hourEarly: at(10, 2, 10),
      hourLate: at(10, 2, 50),
      nextHour: at(10, 3, 0),
      future: at(20, 3, 0),
    }
    const nameOf = (time: Date) => `config-backup-${time.toISOString().replaceAll(':', '_')}.json`
    for (const time of Object.values(times)) writeFileSync(join(folder, nameOf(time)), '{}')
    writeFileSync(join(folder, 'config-backup-2026-13-01T00_00_00.000Z.json'), 'an impossible month')
    writeFileSync(join(folder, 'config-backup-mine.json'), 'kept')
    await backups.clearBackups(now)
    const kept = [times.dayLate, times.hourLate, times.nextHour, times.future]
    expect(names().sort()).toEqual([...kept.map(nameOf), 'config-backup-mine.json'].sort())
  })
})

describe('copies of the settings file after the clock has jumped', () => {
  const now = new Date('2026-03-10T12:00:00Z')
  const days = (count: number) => new Date(now.getTime() + count * 86_400_000)
  const copy = (time: Date, content: object) =>
    writeFileSync(
      join(folder, `config-backup-${time.toISOString().replaceAll(':', '_')}.json`),
      JSON.stringify(content),
    )
  const dates = (store: Store) => store.backups.getBackups().map(({ dateMs }) => new Date(dateMs))

  test('ahead: none of the last few goes, and back again new ones are made', async () => {
    writeFileSync(join(folder, 'config.json'), '{}')
    for (const day of [-4, -3, -2, -1]) copy(days(day), {})
    const store = open()
    await store.backups.clearBackups(days(1000))
    expect(dates(store)).toEqual([days(-3), days(-2), days(-1)])

    await store.backups.runAutomaticPass(days(1000))
    await store.backups.runAutomaticPass(now)
    expect(dates(store)).toContainEqual(now)
  })

  test('back: settings that can’t be read give way to the copy of today, not to one from the future', () => {
    writeFileSync(join(folder, 'config.json'), '{"configVersion": 1')
    copy(new Date(Date.now() + 1_000_000_000), { configVersion: 1 })
    copy(new Date(Date.now() - 1000), { configVersion: 2 })
    expect(open().get('configVersion')).toBe(2)
  })
})

test('settings that lack what the main process reads have the defaults there', async () => {
  const store = openStore(folder, [key])
  onTestFinished(() => store.backups.stop())
  await store.set('settings', { theme: 1 })
  expect(getSettings()).toMatchObject({ theme: 1, shortcuts: { quickToggle: 'Alt+`' } })
  await store.set('settings', 'damaged')
  expect(getSettings()).toEqual(createDefaultSettings())
})

test('a fresh installation has a copy at once, and so have its first settings and a new version', async () => {
  const store = openStore(folder, [key])
  onTestFinished(() => store.backups.stop())
  const copies = () => store.backups.getBackups().map(({ filepath }) => JSON.parse(readFileSync(filepath, 'utf8')))
  await store.set('configVersion', 1)
  await expect.poll(copies).toEqual([{ configVersion: 1 }])
  await store.set('settings', { theme: 1 })
  await store.set('configVersion', 2)
  await expect.poll(copies).toHaveLength(3)
  expect(copies()[1]).toHaveProperty('settings')
  expect(copies()[2]).toHaveProperty('configVersion', 2)
})

describe('blobs', () => {
  test('any key reaches its own file, and the list gives the keys', async () => {
    const { blobs } = open()
    const link = `link:https://a.example/${'ä?/'.repeat(200)}`
    const keys = [
      'picture:a/b',
      'Picture:a/b',
      '../config.json',
      '.hidden',
      'con',
      'ü',
      '%41',
      'A',
      link,
      `${link}2`,
      '',
    ]
    await Promise.all(keys.map(key => blobs.setStoreBlob(key, `text of ${key}`)))
    expect((await blobs.listStoreBlobKeys()).sort()).toEqual([...keys].sort())
    for (const key of keys) expect(await blobs.getStoreBlob(key)).toBe(`text of ${key}`)
    const files = readdirSync(join(folder, 'parlane-blobs'))
    expect(new Set(files.map(name => name.toLowerCase()))).toHaveLength(keys.length + 3)
    expect(Math.max(...files.map(name => name.length))).toBeLessThan(220)

    await Promise.all(keys.map(key => blobs.delStoreBlob(key)))
    expect(readdirSync(join(folder, 'parlane-blobs'))).toEqual([])
  })

  test('a text can be read as soon as it was given; one that was never there is null', async () => {
    const { blobs } = open()
    expect(await blobs.listStoreBlobKeys()).toEqual([])
    expect(await blobs.getStoreBlob('key')).toBeNull()
    const writing = blobs.setStoreBlob('key', 'text')
    expect(await blobs.getStoreBlob('key')).toBe('text')
    await writing
    await blobs.delStoreBlob('key')
    await blobs.delStoreBlob('key')
    expect(await blobs.getStoreBlob('key')).toBeNull()
  })

  test('the last change of a key counts, however long the key is, and the program waits for it', async () => {
    const store = open()
    for (const key of ['key', `link:https://a.example/${'a'.repeat(300)}`]) {
      void store.blobs.setStoreBlob(key, 'text')
      void store.blobs.delStoreBlob(key)
      await store.settled()
      expect(await store.blobs.getStoreBlob(key)).toBeNull()
      void store.blobs.setStoreBlob(key, 'new text')
      await store.settled()
      expect(await open().blobs.getStoreBlob(key)).toBe('new text')
    }
  })

  test('a copy of a file holds all its bytes, and is made once', async () => {
    const path = join(folder, 'photo.pdf')
    const bytes = randomBytes(3 * 1024 * 1024 + 1)
    writeFileSync(path, bytes)
    const { blobs } = open()
    await blobs.copyFileToBlob('file:a_raw', path, 'application/pdf')
    writeFileSync(path, 'changed')
    await blobs.copyFileToBlob('file:a_raw', path, 'application/pdf')
    const copy = await blobs.getStoreBlob('file:a_raw')
    expect(copy === `data:application/pdf;base64,${bytes.toString('base64')}`).toBe(true)
    await expect(blobs.copyFileToBlob('file:b_raw', join(folder, 'gone.pdf'), '')).rejects.toThrow('ENOENT')
    expect(await blobs.getStoreBlob('file:b_raw')).toBeNull()
  })

  test('what a crash left of a write is no blob and goes at the next start, as other programs’ files do not', async () => {
    await open().blobs.setStoreBlob('key', 'text')
    const names = () => readdirSync(join(folder, 'parlane-blobs')).sort()
    for (const name of ['.other.writing', '100%.txt', '.DS_Store'])
      writeFileSync(join(folder, 'parlane-blobs', name), 'te')
    const store = open()
    expect(await store.blobs.listStoreBlobKeys()).toEqual(['key'])
    const writing = store.blobs.setStoreBlob('other', 'x'.repeat(1_000_000))
    await Promise.all([store.removeUnfinishedFiles(), writing])
    await store.blobs.delStoreBlob('other')
    expect(names()).toEqual(['.DS_Store', '100%.txt', 'key'])
  })
})
