import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { fillDisk, mountSmallDisk } from '../../../../../tests/app/small-disk'
import { putBack, readState } from './kept-state'

test('settings and hooks of people come back on a disk that a command has filled', ({ skip }) => {
  const disk = mountSmallDisk(skip)
  const [settings, hooks] = [join(disk, 'config'), join(disk, 'hooks')]
  mkdirSync(hooks)
  for (const path of [settings, join(hooks, 'pre-commit')]) writeFileSync(path, 'own')
  const states = [settings, hooks].map(path => [path, readState(path)] as const)
  for (const path of [settings, join(hooks, 'pre-commit')]) writeFileSync(path, 'evil')
  fillDisk(disk)
  for (const [path, state] of states) if (state) putBack(path, state)
  expect([settings, join(hooks, 'pre-commit')].map(path => readFileSync(path, 'utf8'))).toEqual(['own', 'own'])
})
