/*
 * Runs FileTools on real files in a temporary folder that is made anew for each test. In it, home
 * holds the files of the user and Parlane the program's own data, whose path the constructor is
 * given. The first groups check what reading, editing and writing return and leave on the disk.
 * The later ones check what is refused: they lead to one protected file by several paths, links
 * and names, and expect the same denial for each.
 */
import { execFileSync } from 'node:child_process'
import {
  chmodSync,
  existsSync,
  linkSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import { open } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { readFileHandleBytesBounded, readRegularFileBytesBounded } from '../../documents/files/bounded-read'
import { FileTools } from './file-tools'

const started = process.cwd()
process.chdir('/') // a confined program leaves empty files in the folder of this one
afterAll(() => process.chdir(started))

/**
 * Set anew before each test. The helpers below read it when they are called, so a table of cases,
 * which is built earlier, has to wrap such calls in functions.
 */
let folder: string
let tools: FileTools
/** The path of a file of the user, with its text where one is given. */
const file = (name: string, text?: string | Buffer): string => {
  // The folders are made even when no text is given, so file('missing') names a file that does not
  // exist in a folder that does.
  const path = join(folder, 'home', name)
  mkdirSync(dirname(path), { recursive: true })
  if (text !== undefined) writeFileSync(path, text)
  return path
}
const secret = (name: string): string => join(folder, 'Parlane', name)

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'parlane-files-'))
  for (const path of ['home', 'Parlane/web-view/Default', 'Parlane/skills']) {
    mkdirSync(join(folder, path), { recursive: true })
  }
  tools = new FileTools(join(folder, 'Parlane'))
})
afterEach(() => {
  // Some tests point HOME or TMPDIR into their folder, which is about to vanish.
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true, force: true })
})

describe('reading', () => {
  const numbered = Array.from({ length: 2500 }, (_, index) => `${index + 1}`).join('\n')
  // After the text and the window come the expected content, first line, last line and number of
  // lines. A line end at the close of a text begins one more line, so three ended lines count as
  // 4, and an empty file has 1. A shortened line has at most 2,000 UTF-16 units with its dots:
  // 1997 + 3 for the Chinese signs, but 998 × 2 + 3 = 1999 for the emoji, as one unit more would
  // be half a pair.
  test.each([
    ['a text to its end', 'a\r\nb\nc\n', {}, 'a\r\nb\nc\n', 1, 4, 4],
    ['an empty file', '', {}, '', 1, 1, 1],
    ['no line before the first', 'a\nb', { offset: -5, limit: 0 }, 'a', 1, 1, 2],
    ['nothing behind the end', 'a\nb', { offset: 9 }, '', 9, 9, 2],
    ['a part', numbered, { offset: 2499.9, limit: 2 }, '2499\n2500', 2499, 2500, 2500],
    ['2,000 lines at most', numbered, { limit: 5000 }, numbered.slice(0, numbered.indexOf('\n2001')), 1, 2000, 2500],
    ['a line of 2,000 characters', 'é'.repeat(2000), {}, 'é'.repeat(2000), 1, 1, 1],
    ['the beginning of a longer one', `${'中'.repeat(2001)}\nb`, {}, `${'中'.repeat(1997)}...\nb`, 1, 2, 2],
    ['no half character', `${'😀'.repeat(1001)}`, {}, `${'😀'.repeat(998)}...`, 1, 1, 1],
  ])('gives %s', async (_, text, window, content, startLine, endLine, totalLines) => {
    const filePath = file('text', text)
    expect(await tools.read({ filePath, ...window })).toEqual({
      success: true,
      content,
      startLine,
      endLine,
      totalLines,
    })
  })

  test('takes no more memory for 600 MB than for a page', async () => {
    const filePath = file('long', 'first\n')
    // Lengthens the file with zero bytes, which become one huge second line.
    truncateSync(filePath, 600_000_000)
    writeFileSync(filePath, '\nlast', { flag: 'a' })
    const before = process.resourceUsage().maxRSS
    expect(await tools.read({ filePath, offset: 2 })).toEqual({
      success: true,
      content: `${'\0'.repeat(1997)}...\nlast`,
      startLine: 2,
      endLine: 3,
      totalLines: 3,
    })
    // maxRSS is a peak in kilobytes and never falls, so the difference is what this read added, in
    // megabytes. Holding the whole file would add about 600.
    expect((process.resourceUsage().maxRSS - before) / 1024).toBeLessThan(100)
  })

  test('waits for no pipe and says what is no file', async () => {
    const pipe = file('pipe')
    // Nobody writes to this pipe, so a plain open for reading would wait until the test runs out
    // of time.
    execFileSync('mkfifo', [pipe])
    const noFile = { success: false, error: 'Path is not a file' }
    for (const filePath of [pipe, folder]) {
      expect(await tools.read({ filePath })).toEqual(noFile)
      expect(await tools.readImage({ filePath })).toEqual(noFile)
      expect(await tools.write({ filePath, content: 'x' })).toEqual(noFile)
    }
    expect(await tools.read({ filePath: file('missing') })).toMatchObject({ error: expect.stringContaining('ENOENT') })
  })

  test('gives pictures of 20 MiB at most', async () => {
    const filePath = file('picture.png', Buffer.from([0x89, 0x50, 0xff]))
    expect(await tools.readImage({ filePath })).toEqual({ success: true, bytes: Buffer.from([0x89, 0x50, 0xff]) })
    // Lengthens the three bytes to 21 MiB, one more than the limit.
    truncateSync(filePath, 22_020_096)
    const error = 'Image file is too large (22020096 bytes, max 20971520)'
    expect(await tools.readImage({ filePath })).toEqual({ success: false, error })
  })

  test('stops at its limit when a file grows meanwhile, and has all of it below', async () => {
    const path = file('log', Buffer.alloc(100_000, 'x'))
    const read = async (maxBytes: number) => {
      const handle = await open(path)
      // Reading leaves the handle open, so whoever opened it closes it, also after a failure.
      return readFileHandleBytesBounded(handle, maxBytes, 10).finally(() => handle.close())
    }
    // The limit itself is still allowed: 100,000 bytes pass at 100,000 and fail at 99,999. Too
    // large a file is a result, while a negative limit is an error of the caller and throws.
    expect(await read(99_999)).toEqual({ success: false, reason: 'too-large', maxBytes: 99_999 })
    const whole = await read(100_000)
    expect(whole.success && whole.bytes.equals(readFileSync(path))).toBe(true)
    await expect(readRegularFileBytesBounded(path, -1)).rejects.toThrow('Invalid file read limit: -1')
  })

  test('lists the first 200 entries of a folder', async () => {
    // With the folder and the two links below this makes 250 entries: 200 are listed, and one more
    // line tells of the other 50.
    for (let index = 0; index < 247; index++) file(`many/${index}`, 'four')
    mkdirSync(file('many/folder'))
    symlinkSync('0', file('many/link'))
    symlinkSync('nowhere', file('many/broken'))
    const listed = await tools.list({ dirPath: file('many') })
    const lines = listed.success ? listed.content.split('\n') : []
    expect(lines).toHaveLength(201)
    expect(lines.at(-1)).toBe('... 50 more entries')

    // The file named 0 stays, as the link leads to it.
    for (const name of readdirSync(file('many'))) if (/^\d+$/.test(name) && name !== '0') rmSync(file(`many/${name}`))
    const few = await tools.list({ dirPath: file('many') })
    // A link is listed as other, with the size of what it leads to, or 0 when that is missing. The
    // size of a folder depends on the file system, so any number will do.
    expect(few.success && few.content.split('\n').sort()).toEqual([
      expect.stringMatching(/^dir\t\d+\tfolder$/),
      'file\t4\t0',
      'other\t0\tbroken',
      'other\t4\tlink',
    ])
  })
})

describe('editing', () => {
  // Each edit works on the result of the one before: 'a b' becomes 'c d b', and only then is there
  // a 'd b' to find. Its replacement '$&' must arrive literally, though String.replace would read
  // it as the text that was found. In 'aaa' the second 'aa' overlaps the first and does not count
  // as another match. A plain line feed in the search also finds a Windows line end, and new lines
  // take the kind used around them.
  test.each([
    [
      'several edits, each of what the earlier left',
      'a b',
      [
        ['a', 'c d'],
        ['d b', '$&'],
      ],
      'c $&',
    ],
    ['what overlaps only itself', 'aaa', [['aa', 'b']], 'ba'],
    ['around a byte order mark', '\uFEFFa\r\nb', [['a', 'c']], '\uFEFFc\r\nb'],
    [
      'several lines of a file with Windows line ends, which stay',
      'a\r\nb\r\nc\r\nd',
      [
        ['a\nb\n', 'e\nf\ng\n'],
        ['\nc', ''],
        ['d', 'h\ni'],
      ],
      'e\r\nf\r\ng\r\nh\r\ni',
    ],
    ['each line end as its neighbours are', 'a\nb\r\nc\r\n', [['a\nb\nc', 'a\nd']], 'a\nd\r\n'],
    ['line ends themselves', 'a\r\nb', [['a\r\n', 'a\n']], 'a\nb'],
  ])('changes %s', async (_, text, edits, changed) => {
    const filePath = file('text', text)
    const asked = edits.map(([search = '', replace = '']) => ({ search, replace }))
    expect(await tools.edit({ filePath, edits: asked })).toEqual({ success: true })
    expect(readFileSync(filePath, 'utf8')).toBe(changed)
  })

  const one = { search: 'a', replace: 'b' }
  // In the second case the first edit alone would succeed, yet the file has to stay as it was:
  // either all edits are written or none. The byte 0xE9 is é in Latin-1 but broken UTF-8; decoding
  // it leniently and writing it back would destroy it.
  test.each([
    ['nothing was asked', 'a', { edits: [], search: 'a' }, 'No edits provided'],
    ['a later text is missing', 'a', { edits: [one, one] }, 'Edit 2: search text not found'],
    ['a text stands there twice', 'a a', one, 'Edit 1: search text is not unique'],
    ['any text would do', 'a', { search: '', replace: 'b' }, 'Edit 1: search text is not unique'],
    ['it is no UTF-8', Buffer.from('a \xe9', 'latin1'), one, 'File is not UTF-8 text'],
  ])('leaves a file as it is when %s', async (_, content, edit, error) => {
    const filePath = file('text', content)
    expect(await tools.edit({ filePath, ...edit })).toEqual({ success: false, error })
    // Compared as bytes, since one of the cases cannot be decoded without loss.
    expect(readFileSync(filePath)).toEqual(Buffer.from(content as Buffer))
  })

  test('loses none of many edits at once, whatever links lead to the file', async () => {
    const names = Array.from({ length: 20 }, (_, index) => `<${index}>`)
    const filePath = file('text', names.join(''))
    symlinkSync(filePath, file('link'))
    symlinkSync(dirname(filePath), file('folder'))
    const ways = [filePath, file('link'), file('folder/text')]
    // Each edit replaces another mark, so one that worked on a stale text would bring back marks
    // already replaced. The edits take turns among three paths to one file; waiting in line by the
    // path as given would not be enough.
    const edits = names.map((search, index) => ({ filePath: ways[index % 3] ?? '', search, replace: '.' }))
    await Promise.all(edits.map(edit => tools.edit(edit)))
    expect(readFileSync(filePath, 'utf8')).toBe('.'.repeat(20))
  })
})

describe('writing', () => {
  test('makes a file with its folders, also where a link leads to nothing yet', async () => {
    const filePath = file('new/folder/text')
    expect(await tools.write({ filePath, content: 'zwölf' })).toEqual({ success: true })
    expect(readFileSync(filePath, 'utf8')).toBe('zwölf')
    // Neither the file nor its folder exists yet, so both have to be made where the link leads,
    // and the link has to stay.
    symlinkSync('later/text', file('link'))
    expect(await tools.write({ filePath: file('link'), content: 'b' })).toEqual({ success: true })
    expect(readFileSync(file('later/text'), 'utf8')).toBe('b')
    expect(readdirSync(file('later'))).toEqual(['text'])
  })

  test('keeps mode, links and other names of a file', async () => {
    const script = file('script', 'old, and longer')
    // Besides rwxr-x--x this sets the setuid bit, which is easily lost when a file is rewritten or
    // changes its owner.
    chmodSync(script, 0o4751)
    // Both names belong to one file. Putting a new file in the place of twin would leave the old
    // text under the other name.
    linkSync(file('twin', 'old, and longer'), file('other name'))
    symlinkSync('script', file('link'))
    expect(await tools.write({ filePath: file('link'), content: 'new' })).toEqual({ success: true })
    expect(await tools.write({ filePath: file('twin'), content: 'new' })).toEqual({ success: true })
    expect([script, file('link'), file('other name')].map(path => readFileSync(path, 'utf8'))).toEqual([
      'new',
      'new',
      'new',
    ])
    expect(statSync(script).mode & 0o7777).toBe(0o4751)
    // No temporary file may stay behind.
    expect(readdirSync(file('.')).sort()).toEqual(['link', 'other name', 'script', 'twin'])
  })

  test('keeps what one person alone may do with a file from the whole group', async ({ skip }) => {
    const shared = file('shared', 'old')
    const python = (code: string) => execFileSync('python3', ['-c', code, shared], { encoding: 'utf8', stdio: 'pipe' })
    const list = "'system.posix_acl_access'"
    // In order: the owner and user 1234 may read and write, the group and others may not.
    const entries = '(1, 6, -1), (2, 6, 1234), (4, 0, -1), (16, 6, -1), (32, 0, -1)'
    try {
      // With such a list, the group bits of the mode show the mask, here read and write, and not
      // the rights of the group, which has none. A new file that got the mode alone would
      // therefore open the text to the whole group.
      python(`import os, struct, sys
entries = b''.join(struct.pack('<HHi', *entry) for entry in [${entries}])
os.setxattr(sys.argv[1], ${list}, struct.pack('<I', 2) + entries)`)
    } catch {
      skip('Only Linux has these lists, and only Python writes them everywhere')
    }
    const read = () => python(`import os, sys; print(os.getxattr(sys.argv[1], ${list}).hex())`)
    // The raw list is compared, so a change to any entry shows.
    const before = read()
    expect(await tools.write({ filePath: shared, content: 'new' })).toEqual({ success: true })
    expect(readFileSync(shared, 'utf8')).toBe('new')
    expect(read()).toBe(before)
  })

  test('tells beforehand which file it would be, where a link or a detour hides that', async () => {
    vi.stubEnv('HOME', join(folder, 'way home'))
    // The home is itself reached through a link here. That alone counts as no detour, even for a
    // file that does not exist yet, as the last case shows.
    symlinkSync(join(folder, 'home'), join(folder, 'way home'))
    file('.bashrc', 'x')
    mkdirSync(file('repository'))
    symlinkSync('../.bashrc', file('repository/notes'))
    const find = async (filePath: string) => {
      // A failed lookup gives false, so it cannot pass for the null that means the path is what it
      // seems.
      const found = await tools.findTarget({ filePath })
      return found.success && found.elsewhere
    }
    expect(await find(file('repository/notes'))).toBe(file('.bashrc'))
    expect(await find(`${file('repository')}/../.bashrc`)).toBe(file('.bashrc'))
    expect(await find(file('.bashrc'))).toBeNull()
    expect(await find(join(folder, 'way home/new/notes'))).toBeNull()
  })

  test('leaves the old text whole for whoever is reading it, and for a crash', async () => {
    const filePath = file('text', 'old, and longer')
    // The handle stays with the file it opened. It can give the old text after the write only if
    // the new text went into another file that then took over the name.
    const reader = await open(filePath)
    expect(await tools.write({ filePath, content: 'new' })).toEqual({ success: true })
    expect(await reader.readFile('utf8')).toBe('old, and longer')
    await reader.close()
  })

  test('works in a folder in which nothing can be made', async () => {
    const filePath = file('closed/text', 'old, and longer')
    chmodSync(filePath, 0o666)
    chmodSync(file('closed'), 0o555)
    // mkdtemp lets in nobody but the owner, and the user that a root process becomes below has to
    // get through.
    chmodSync(folder, 0o755)
    const isRoot = process.geteuid?.() === 0
    // Permission bits do not hold root back, so the folder would not be closed to it. With no new
    // file possible beside the old one, the text has to be written in place.
    if (isRoot) process.seteuid?.(65_534) // who would be let in everywhere
    const written = await tools.write({ filePath, content: 'new' })
    // Undone before anything is expected, as a failed expectation would leave the process with the
    // wrong user and a folder that cannot be cleared.
    if (isRoot) process.seteuid?.(0)
    chmodSync(file('closed'), 0o755)
    expect(written).toEqual({ success: true })
    expect(readFileSync(filePath, 'utf8')).toBe('new')
  })
})

describe('the program’s own data', () => {
  const names = [
    'config.json',
    'config-backup-2026-03-01T08_05_09.123Z.json',
    'secret.key',
    'parlane-databases/parlane_kb.db',
    'web-view/Default/Cookies',
  ]
  const link = (target: string, path: string): string => {
    symlinkSync(target, path)
    return path
  }
  // Each way makes what it needs and returns a path to the same file. The detour is put together
  // as plain text because join would remove the dots, and then nothing would be left to test.
  const ways: Record<string, (name: string) => string> = {
    'its path': secret,
    'a path with detours': name => `${folder}/home/../Parlane/./${name}`,
    'a link': name => link(secret(name), file('link')),
    'a link to a link': name => link(link(secret(name), file('link')), file('second')),
    'a linked folder': name => join(link(folder, file('all')), 'Parlane', name),
    'another name of the file': name => {
      // A hard link has no trace of the protected folder in its path, and there is no link to
      // follow: just the identity of the file gives it away.
      linkSync(secret(name), file('name'))
      return file('name')
    },
  }

  test.each(names.flatMap(name => Object.keys(ways).map(way => [name, way] as const)))(
    '%s is neither read nor changed by %s',
    async (name, way) => {
      const path = secret(name)
      mkdirSync(dirname(path), { recursive: true })
      writeFileSync(path, 'top secret')
      // Taken after the file is written, as a hard link needs something to point to.
      const filePath = ways[way]?.(name) ?? ''
      const refused = { success: false, error: expect.stringContaining('Access denied') }
      expect(await tools.read({ filePath })).toEqual(refused)
      expect(await tools.readImage({ filePath })).toEqual(refused)
      expect(await tools.write({ filePath, content: 'mine' })).toEqual(refused)
      expect(await tools.edit({ filePath, search: 'top', replace: 'no' })).toEqual(refused)
      expect(readFileSync(path, 'utf8')).toBe('top secret')
    },
  )

  test('gets no new file and shows no list, but for what belongs to models', async () => {
    const refused = { success: false, error: expect.stringContaining('Access denied') }
    // The target does not exist yet, so the refusal has to come from where the link leads and not
    // from a file found there.
    link(secret('config.json'), file('link'))
    expect(await tools.write({ filePath: file('link'), content: '{}' })).toEqual(refused)
    expect(existsSync(secret('config.json'))).toBe(false)
    expect(await tools.list({ dirPath: secret('web-view') })).toEqual(refused)
    // Skills lie inside the protected folder and are still open to reading and writing.
    expect(await tools.write({ filePath: secret('skills/tides/SKILL.md'), content: 'a' })).toEqual({ success: true })
    expect(await tools.read({ filePath: secret('skills/tides/SKILL.md') })).toMatchObject({ content: 'a' })
    // The name begins like the protected folder but lies beside it, so comparing the beginnings of
    // paths without a separator would refuse too much.
    expect(await tools.write({ filePath: join(folder, 'Parlane notes'), content: 'a' })).toEqual({ success: true })
  })

  test('is not found by a search around it, however its folder is named', async () => {
    // As a search pattern, [l] would match a plain l and miss this very folder, so its name has to
    // be taken literally when it is left out of the search.
    const secrets = join(folder, 'home/Par[l]ane *!')
    mkdirSync(secrets)
    writeFileSync(join(secrets, 'config.json'), 'needle')
    file('notes.md', 'a needle')
    tools = new FileTools(secrets)
    const search = (dirPath: string) => tools.search({ dirPath, pattern: 'needle' })
    expect(await search(folder)).toEqual({ success: true, content: 'home/notes.md:1:a needle' })
    expect(await search(secrets)).toEqual({ success: false, error: expect.stringContaining('Access denied') })
  })

  test('is not found by a search that a command leads astray, with links in the place of folders', async () => {
    mkdirSync(secret('web-view/store'))
    writeFileSync(secret('web-view/store/key'), 'top secret')
    // Enough to read that the folders change places while a search is under way.
    for (let count = 0; count < 300; count++) file(`project/${count}`, 'much to read'.repeat(1000))
    // The same path below project exists in web-view, so a name found in the harmless folder can
    // lead to the protected file a moment later.
    file('project/store/key', 'harmless')
    symlinkSync(secret('web-view'), file('link'))
    const [project, link, aside] = [file('project'), file('link'), file('aside')]
    const swap = async (...moves: [string, string][]) => {
      for (const move of moves) renameSync(...move)
      await wait(7)
    }
    let isAttacking = true
    const attack = async () => {
      while (isAttacking) {
        // Now project is the link to the protected folder; the next swap puts the real one back.
        // The two renames of a swap run without a pause between them, so the path is missing for
        // just a moment.
        await swap([project, aside], [link, project])
        await swap([project, link], [aside, project])
      }
    }
    const attacked = attack()
    const found = new Set<string>()
    for (let count = 0; count < 30; count++)
      found.add(JSON.stringify(await tools.search({ dirPath: folder, pattern: 'secret' })))
    // The loop ends after a full round, and waiting for it keeps its renames from running into the
    // removal of the folder.
    isAttacking = false
    await attacked
    // The word top stands in the protected file alone, beside the word searched for, so a result
    // that contains it has shown that file.
    expect([...found].filter(text => text.includes('top'))).toEqual([])
  })
})

describe('the keys of the user', () => {
  // The message has to name the way that remains as well.
  const refused = { success: false, error: expect.stringMatching(/Access denied.*command outside the sandbox/) }
  beforeEach(() => {
    // The outer beforeEach has already built the tools, so these tests pass only if the home is
    // looked up at each call and not once in the constructor.
    vi.stubEnv('HOME', join(folder, 'home'))
    file('.ssh/id_rsa', 'a tide key')
    file('.npmrc', 'a tide token')
    symlinkSync(file('.ssh'), file('open'))
  })

  // The .SSH case makes a folder of its own where capitals matter, and is refused there too.
  // /proc/self/root is a link to the root of the file system, so the path behind it ends at the
  // real .npmrc.
  test.each([
    ['their path', () => file('.ssh/id_rsa')],
    ['a path with detours', () => `${folder}/home/open/../.ssh/./id_rsa`],
    ['a linked folder', () => file('open/id_rsa')],
    ['capitals, which some systems ignore', () => file('.SSH/id_rsa', 'a tide key')],
    ['the browser, which is signed in wherever they are', () => file('.mozilla/firefox/a/cookies.sqlite', 'tide')],
    ['the files of their shell', () => file('.zshrc', 'export TIDE_API_KEY=tide')],
    ['the path of a process', () => `/proc/self/root${file('.npmrc')}`],
    ['what the program was started with', () => '/proc/self/environ'],
  ])('are not read by %s', async (_, find) => {
    expect(await tools.read({ filePath: find() })).toEqual(refused)
    expect(await tools.readImage({ filePath: find() })).toEqual(refused)
  })

  test('are neither listed nor found, but changed once people have allowed that', async () => {
    file('notes', 'high tide')
    expect(await tools.list({ dirPath: file('open') })).toEqual(refused)
    expect(await tools.search({ dirPath: file('open'), pattern: 'tide' })).toEqual(refused)
    const found = await tools.search({ dirPath: file(''), pattern: 'tide' })
    // A search from above leaves the keys out without a word and still succeeds; one that starts
    // among them is refused.
    expect(found).toEqual({ success: true, content: 'notes:1:high tide' })
    // The write itself goes through without a question, unlike reading in the same folder.
    expect(await tools.write({ filePath: file('.ssh/config'), content: 'Host tide' })).toEqual({ success: true })
  })

  test('stay closed around a hidden folder that people chose for the chat, in which all is open', async () => {
    const [filePath, key] = [file('.dotfiles/vimrc', 'set nu'), file('.ssh/id_rsa')]
    expect(await tools.read({ filePath })).toEqual(refused)
    const workingDirectories = [file('.dotfiles')]
    expect(await tools.read({ filePath, workingDirectories })).toMatchObject({ content: 'set nu' })
    // Choosing the home or the whole disk does not open the keys inside it, although choosing the
    // hidden folder itself opened that one.
    for (const folders of [workingDirectories, [file('')], ['/']])
      expect(await tools.read({ filePath: key, workingDirectories: folders })).toEqual(refused)
  })

  // Guards against rules that are too wide: a leading dot or a place in /proc is not enough to
  // close a file.
  test('leave what lies beside them open', async () => {
    expect(await tools.read({ filePath: file('.profile', 'umask 77') })).toMatchObject({ content: 'umask 77' })
    expect(await tools.read({ filePath: '/proc/meminfo' })).toMatchObject({ success: true })
  })
})

describe('another chat', () => {
  const asChat = (sessionId?: string) => ({
    read: (filePath: string) => tools.read({ filePath, sessionId }),
    look: (filePath: string) => tools.readImage({ filePath, sessionId }),
    list: (dirPath: string) => tools.list({ dirPath, sessionId }),
    search: (dirPath: string) => tools.search({ dirPath, pattern: 'tide', sessionId }),
    write: (filePath: string) => tools.write({ filePath, content: 'tide', sessionId }),
  })
  const refused = { success: false, error: expect.stringContaining('Access denied') }

  test.each([
    ['its room', () => join(folder, 'parlane-sandbox')],
    ['the files that it keeps', () => secret('parlane-sandbox/artifacts')],
  ])('keeps %s to itself', async (_, findFolder) => {
    // The system's temporary folder now lies inside the one of the test, and with it the place
    // where chats have their rooms.
    vi.stubEnv('TMPDIR', folder)
    mkdirSync(join(findFolder(), 'other'), { recursive: true })
    const own = join(findFolder(), 'mine/notes')
    mkdirSync(dirname(own))
    writeFileSync(own, 'high tide')
    symlinkSync(own, file('link'))
    symlinkSync(findFolder(), file('folder'))

    expect(await asChat('mine').read(own)).toMatchObject({ content: 'high tide' })
    expect(await asChat('mine').search(dirname(own))).toEqual({ success: true, content: 'notes:1:high tide' })
    // The last two are no proper names of chats. Joined to the folder of all rooms, '..' would
    // give its parent and an empty name the folder itself, and both contain the files of the
    // others.
    for (const chat of [asChat('other'), asChat('..'), asChat('')]) {
      for (const path of [own, file('link'), file('folder/mine/notes'), `${findFolder()}/other/../mine/notes`]) {
        expect(await chat.read(path)).toEqual(refused)
        expect(await chat.look(path)).toEqual(refused)
        expect(await chat.write(path)).toEqual(refused)
      }
      expect(await chat.list(findFolder())).toEqual(refused)
      expect(await chat.search(file('folder'))).toEqual(refused)
      // Searching from above is allowed but passes over the rooms, so the one file with the word
      // is not found, nor through the links in home.
      expect(await chat.search(folder)).toEqual({ success: true, content: '' })
    }
  })

  // The chat that reads here is not tied to the file in any way: knowing the exact name is enough.
  // That holds only while the folder can be neither listed nor searched, as either would give the
  // names away.
  test('has its commands’ outputs read only by whoever was told their names', async () => {
    mkdirSync(secret('command-output'))
    writeFileSync(secret('command-output/a-7f3.txt'), 'low tide')
    expect(await asChat('mine').read(secret('command-output/a-7f3.txt'))).toMatchObject({ content: 'low tide' })
    expect(await asChat('mine').list(secret('command-output'))).toEqual(refused)
    expect(await asChat('mine').search(secret('command-output'))).toEqual(refused)
  })
})
