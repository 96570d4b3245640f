/*
 * Pins down the text formats around MCP servers: command lines, lines of variables, the fields of
 * the form and JSON from elsewhere. Where a format is both written and read, the tests go there
 * and back, so a change to one direction has to fit the other. The JSON tests also watch the log,
 * which must name bad entries without their values.
 */
import { expect, onTestFinished, test } from 'vitest'
import type { MCPServerConfig } from '../../../../shared/settings/settings'
import { setLogSink } from '../../../platform/logging/logger'
import { parseCommandLine, quoteCommandArg } from './command-line'
import { envUtils } from './key-value-lines'
import { getConfigFromFormValues, getFormValuesFromConfig } from './server-form'
import { parseServerFromJson, parseServersFromJson } from './server-json'

// A backslash escapes only blanks, quotes and itself, so the Windows path keeps its own and splits
// just at the blank. Inside single quotes it is an ordinary character, which is why the quote
// after "it\" closes. A pair of empty quotes is a word, while blanks alone give none.
test.each([
  [`npx -y "@scope/pkg" --flag='a b'`, ['npx', '-y', '@scope/pkg', '--flag=a b']],
  ['C:\\Program Files\\node.exe', ['C:\\Program', 'Files\\node.exe']],
  ['"a\\nb" a\\ b\n\t\'\' ', ['a\\nb', 'a b', '']],
  ['"abc\\"', ['abc"']],
  ["'it\\'s", ['it\\s']],
  ['"say \\"hi\\\\"there', ['say "hi\\there']],
  ['a\\', ['a\\']],
  ['  ', []],
])('%s is split into words', (line, words) => expect(parseCommandLine(line)).toEqual(words))

// Only words of harmless characters stay bare. A single quote inside closes the quoted part,
// follows escaped and opens a new part, so "it's" is written in three pieces. The empty word needs
// its quotes, or it would vanish.
test.each([
  ['a b', "'a b'"],
  ["it's", "'it'\\''s'"],
  ['', "''"],
  ['--a=/b@1.0', '--a=/b@1.0'],
  ['line\nbreak "and" \\', `'line\nbreak "and" \\'`],
  ['日本 \u00a0', "'日本 \u00a0'"],
])('the word %j is written so that it can be read again', (word, written) => {
  expect(quoteCommandArg(word)).toBe(written)
  // The neighbours show that the written word neither runs into the next one nor falls apart.
  expect(parseCommandLine(`x ${written} y`)).toEqual(['x', word, 'y'])
})

test('variables are lines with a name and a value', () => {
  // The first "=" divides, so "A=b=c" gives "b=c". Blanks around name and value go, lines without
  // a name or a value are skipped, and of the two lines for K the later one wins.
  expect(envUtils.parse('KEY=\r\nA=b=c\r\n K = v \nno value\n=x\nK=w')).toEqual({ A: 'b=c', K: 'w' })
})

const configure = (transport: MCPServerConfig['transport']): MCPServerConfig => {
  return { id: '1', name: 'a', enabled: false, protocolMode: 'legacy', transport }
}

test('what was opened and not changed is saved as it was', () => {
  // Values that plain lines can not carry: an empty one, one with line breaks and "=", and a name
  // with blanks around it.
  const map = { EMPTY: '', KEY: '-----BEGIN\nabc=\n-----END', ' A ': ' b' }
  for (const config of [
    configure({ type: 'stdio', command: 'my server', args: ['', "it's", 'a\nb'], env: map }),
    configure({ type: 'http', url: ' https://a/b ', headers: map }),
    configure({ type: 'http', url: 'https://a/b' }),
  ]) {
    const values = getFormValuesFromConfig(config)
    expect(getConfigFromFormValues(values, config)).toEqual(config)
    // Both texts are changed, but only the one that belongs to the transport type may arrive in
    // the config.
    const changed = { ...values, transport: { ...values.transport, env: 'B=c', headers: 'B=c' } }
    expect(getConfigFromFormValues(changed, config).transport).toMatchObject(
      config.transport.type === 'http' ? { headers: { B: 'c' } } : { env: { B: 'c' } },
    )
  }
})

test('a key of several lines stays whole while other variables come, change and go, in whatever order', () => {
  // The second line of KEY looks like a variable named OLD. It must not overwrite the real OLD,
  // whose value is "1", nor turn up when KEY is removed.
  const KEY = '-----BEGIN\nOLD=abc=\n-----END'
  const config = configure({ type: 'stdio', command: 'a', args: [], env: { OLD: '1', KEY, EMPTY: '', LAST: '3' } })
  const values = getFormValuesFromConfig(config)
  const save = (change: (lines: string) => string) => {
    const env = change(values.transport.env ?? '')
    const { transport } = getConfigFromFormValues({ ...values, transport: { ...values.transport, env } }, config)
    return 'env' in transport && transport.env
  }
  expect(save(lines => lines.replace('OLD=1\n', 'OLD=2\n'))).toEqual({ OLD: '2', KEY, EMPTY: '', LAST: '3' })
  expect(save(lines => `NEW=4\n${lines.replace('OLD=1\n', '')}`)).toEqual({ NEW: '4', KEY, EMPTY: '', LAST: '3' })
  expect(save(lines => lines.replace(`KEY=${KEY}\n`, ''))).toEqual({ OLD: '1', EMPTY: '', LAST: '3' })
})

/**
 * What the parser fills in by itself. Servers from a list start switched off, whether their entry
 * says "disabled" or not.
 */
const added = { id: expect.any(String), enabled: false, protocolMode: 'auto' }
const stdio = { type: 'stdio', command: 'npx', args: ['a'] }

test('servers are taken from JSON as other programs write it, and no key reaches the log', () => {
  const lines: string[] = []
  setLogSink(async (_, line) => void lines.push(line))
  // Takes the sink away even when an expectation fails, so that later tests do not write into this
  // array.
  onTestFinished(() => setLogSink(undefined))
  // The first entry has a command and a url, and the command wins. A name inside an entry beats
  // its key. The last two hold a number where text belongs: they are dropped, and the others still
  // come through.
  const mcpServers = {
    a: { ...stdio, url: 'https://b', env: { KEY: 'secret-1' }, disabled: true },
    bare: { command: 'server' },
    b: { baseUrl: 'https://b', name: 'Named', headers: { Authorization: 'secret-2' } },
    'wrong address': { url: 5, headers: { Authorization: 'secret-3' } },
    'wrong word': { command: 'npx', args: ['--token', 'secret-4', 5] },
  }
  expect(parseServersFromJson(JSON.stringify({ mcpServers }))).toEqual([
    { ...added, name: 'a', transport: { ...stdio, env: { KEY: 'secret-1' } } },
    { ...added, name: 'bare', transport: { type: 'stdio', command: 'server', args: [] } },
    { ...added, name: 'Named', transport: { type: 'http', url: 'https://b', headers: { Authorization: 'secret-2' } } },
  ])
  // The message of a JSON error can quote the text it failed on, so this input also tests that the
  // log leaves such a quote out.
  expect(parseServersFromJson('{"mcpServers": secret-5}')).toEqual([])
  expect(parseServersFromJson('{"servers": {}}')).toEqual([])
  expect(lines.join()).toMatch(/"wrong address".*"wrong word"/)
  expect(lines.join()).not.toContain('secret')
})

test('of several servers one link offers the first', () => {
  // Unlike servers from a list, the one from a link comes switched on.
  const offered = { ...added, enabled: true }
  expect(parseServerFromJson(JSON.stringify({ mcpServers: { a: stdio, b: stdio } }))).toEqual({
    ...offered,
    name: 'a',
    transport: stdio,
  })
  expect(parseServerFromJson('{"url":"https://b"}')).toEqual({
    ...offered,
    name: '',
    transport: { type: 'http', url: 'https://b' },
  })
  // An "mcpServers" of null throws although a url stands beside it: there is no falling back to
  // the outer object.
  for (const text of ['{"mcpServers":{}}', '{"mcpServers":null,"url":"https://b"}', '[]', '{', 'null'])
    expect(() => parseServerFromJson(text)).toThrow()
})
