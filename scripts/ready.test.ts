import { spawnSync } from 'node:child_process'
import { cpSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'

test('whoever lacks a browser learns it before any package is installed', () => {
  const root = mkdtempSync(join(tmpdir(), 'parlane-ready-'))
  onTestFinished(() => rmSync(root, { recursive: true }))
  for (const file of ['scripts/ready.mjs', 'scripts/chromium.mjs', 'package-lock.json']) cpSync(file, join(root, file))
  const programs = join(root, 'programs')
  mkdirSync(programs)
  writeFileSync(join(programs, 'npm'), '#!/bin/sh\necho npm was asked', { mode: 0o755 })
  const { stdout, stderr, status } = spawnSync(process.execPath, [join(root, 'scripts/ready.mjs'), 'start'], {
    encoding: 'utf8',
    env: { PATH: programs },
  })
  expect(stdout).toBe('')
  expect(stderr).toContain('Parlane draws its window with an installed browser.')
  expect(status).toBe(1)
})
