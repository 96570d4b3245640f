/*
 * Gives findOtherNames made-up mount tables in the form of Linux's mountinfo, so the real mounts
 * of the machine play no part, and checks which further paths lead to /home/ann.
 */
import { expect, test } from 'vitest'
import { findOtherNames } from './other-names'

const ROOT = '32 2 254:0 / / rw - ext4 /dev/vda rw'

// Where /home shows /data/home of disk 254:0, the home is /data/home/ann on that disk, and the
// mount at / reaches it by this name.
test.each([
  ['a plain disk', [ROOT], []],
  ['a disk that is mounted twice', [ROOT, '40 32 254:0 / /sys\\040root ro - ext4 /dev/vda rw'], ['/sys root/home/ann']],
  [
    'homes on a disk of their own, also seen in a backup',
    [ROOT, '41 32 0:30 /@home /home rw - btrfs /dev/vdb rw', '42 32 0:30 / /run/backup rw - btrfs /dev/vdb rw'],
    ['/run/backup/@home/ann'],
  ],
  [
    'homes that come from a folder elsewhere',
    [ROOT, '43 32 254:0 /data/home /home rw - ext4 /dev/vda rw'],
    ['/data/home/ann'],
  ],
  ['another folder that is mounted twice', [ROOT, '44 32 254:0 /srv /mnt rw - ext4 /dev/vda rw'], []],
])('the other names of a home on %s', (_, mounts, expected) => {
  expect(findOtherNames('/home/ann', mounts.join('\n'))).toEqual(expected)
})
