/*
 * Checks which addresses are handed to the system and in what form, with a small script in place
 * of the real opener that writes its argument to a file.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { openOutside } from './open-outside'

const folder = mkdtempSync(join(tmpdir(), 'parlane-open-'))
const opened = join(folder, 'opened')
writeFileSync(join(folder, 'opener'), `#!/bin/sh\nprintf %s "$1" > ${opened}\n`, { mode: 0o755 })
// Works after the import too, since the variable is read at each opening.
vi.stubEnv('PARLANE_OPENER', join(folder, 'opener'))
afterAll(() => rmSync(folder, { recursive: true }))

// The opener is a shell script, which Windows can't run.
test.skipIf(process.platform === 'win32').each([
  ['mailto:ann@a.example?Subject=Hi%20there%2B&body=a%0Ab', 'mailto:ann@a.example?Subject=Hi%20there%2B&body=a%0Ab'],
  [
    'mailto:ann@a.example?attach=/home/ann/.ssh/id_rsa&%61ttachment=/x&cc=b@a.example',
    'mailto:ann@a.example?cc=b@a.example',
  ],
  ['mailto:ann@a.example?attach=/home/ann/notes', 'mailto:ann@a.example'],
  ['https://a.example/?attach=1', 'https://a.example/?attach=1'],
])('%s opens %s', async (link, address) => {
  await openOutside(link)
  expect(readFileSync(opened, 'utf8')).toBe(address)
})

// The first three fail by their protocol, the last by its host.
test.each(['file:///etc/passwd', 'javascript:alert(1)', 'smb://a.example/x', 'http://parlane.localhost/'])(
  '%s stays closed',
  async link => expect(openOutside(link)).rejects.toThrow(),
)
