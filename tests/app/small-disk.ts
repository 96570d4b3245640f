// A real disk that a test can fill to its last byte.
import { execFileSync } from 'node:child_process'
import { appendFileSync, mkdtempSync, rmdirSync, rmSync, statfsSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'

/**
 * It goes when the test has finished. Where nobody may make one, the test is skipped. In memory it would differ: folders
 * take no room there.
 */
export function mountSmallDisk(skip: (reason: string) => void, ...options: string[]): string {
  const disk = mkdtempSync(join(tmpdir(), 'parlane-disk-'))
  const image = `${disk}.img`
  onTestFinished(() => rmdirSync(disk))
  onTestFinished(() => rmSync(image, { force: true }))
  try {
    execFileSync('mkfs.ext4', ['-q', '-m', '0', ...options, image, '100m'], { stdio: 'pipe' })
    execFileSync('mount', ['-o', 'loop', image, disk], { stdio: 'pipe' })
  } catch {
    skip('Only the administrator of a Linux machine may make a small disk')
  }
  onTestFinished(() => void execFileSync('umount', [disk])) // runs first
  return disk
}

/** Leaves this many bytes. */
export function fillDisk(disk: string, room = 0): void {
  const { bavail, bsize } = statfsSync(disk)
  try {
    appendFileSync(join(disk, 'fill'), Buffer.alloc(Math.max(0, bavail * bsize - room)))
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOSPC') throw error // somebody was quicker: as full as it gets
  }
}

export const emptyDisk = (disk: string): void => rmSync(join(disk, 'fill'))
