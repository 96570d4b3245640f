/*
 * Runs the reserve in a temporary folder against a made-up amount of free room. The checks build
 * on each other: the file made by the second is the one that the third keeps and the fourth
 * removes.
 */
import { existsSync, mkdtempSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { DiskReserve } from './disk-reserve'

test('the reserve is there before the disk is full, and gives way then', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'parlane-reserve-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const file = join(folder, 'reserve')
  let free = 100_000_000
  const reserve = new DiskReserve(file, () => free)
  const check = async (room: number) => {
    free = room
    await reserve.check()
    return existsSync(file)
  }
  expect(await check(100_000_000)).toBe(false) // people need it more
  expect(await check(1_000_000_000)).toBe(true)
  // Counts the blocks that the disk has really given, not the length of the file.
  expect(statSync(file).blocks * 512).toBeGreaterThanOrEqual(20_000_000)
  expect(await check(100_000_000)).toBe(true)
  expect(await check(1_000_000)).toBe(false)
})
