import { expect, test } from 'vitest'
import { setsCredentials } from './without-credentials'

test.each([
  ['export OPENAI_API_KEY=sk-123', true],
  ['export EDITOR=vi HF_TOKEN=hf_1 # old', true],
  ['# keys\n  export GITHUB_TOKEN="ghp_1"', true],
  ["SERVICE_PASSWORD='a b'", true],
  ['declare -x AWS_SECRET_ACCESS_KEY=x', true],
  ['set -gx ANTHROPIC_API_KEY sk-ant', true],
  ['export DATABASE_URL=postgres://ann:pw@host/db', true],
  ['export TIDES=gtp_1a2b3c4d5e6f7g8h9i0j', true],
  ['export NODE_OPTIONS=--max-old-space-size=8192 GOROOT=/usr/local/lib/go-1.22.1', false],
  ['export GITHUB_TOKEN=$(gh auth token)', false],
  ['export API_KEY="$OTHER"\nexport API_KEY=', false],
  ['export PATH=$HOME/bin:/usr/bin\nalias ll="ls -l"', false],
  ['if [ -f ~/.token ]; then echo token; fi', false],
])('a start-up file of a shell with %s holds a key: %s', (script, expected) =>
  expect(setsCredentials(script)).toBe(expected),
)

test('no file holds the program up', () => {
  const start = performance.now()
  for (const piece of ['set ', ' ', '\n', 'a', 'a=', 'set -a ', '-a ', '"']) setsCredentials(piece.repeat(300_000))
  expect(performance.now() - start).toBeLessThan(3000)
})
