/*
 * Checks normalizeWindowsAbsolutePath against a table of paths in several notations, each paired
 * with the one Windows form expected or with null.
 */
import { expect, test } from 'vitest'
import { normalizeWindowsAbsolutePath } from './windows-path'

// '/d/../..' gives 'D:\\' because '..' can't climb above a drive, nor above a share. 'C:' without
// a slash is not absolute, hence null.
test.each([
  ['C:/Users/x/../y', 'C:\\Users\\y'],
  ['c:\\Users\\\\.\\y\\', 'C:\\Users\\y'],
  ['/c/Users/y', 'C:\\Users\\y'],
  ['/mnt/c/Users/y', 'C:\\Users\\y'],
  ['/cygdrive/d', 'D:\\'],
  ['/d/../..', 'D:\\'],
  ['//srv/share', '\\\\srv\\share\\'],
  ['\\\\srv\\share\\..\\a/b', '\\\\srv\\share\\a\\b'],
  ['C:', null],
  ['/mnt/data', null],
  ['/home/x', null],
  ['a/b', null],
])('%s is %s on Windows', (path, normal) => expect(normalizeWindowsAbsolutePath(path)).toBe(normal))
