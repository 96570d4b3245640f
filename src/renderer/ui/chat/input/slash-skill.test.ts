/*
 * Checks that a chosen skill replaces a name begun at the start or after white space, and is
 * otherwise added behind the text.
 */
import { expect, test } from 'vitest'
import { insertSlashSkill } from './slash-skill'

test.each([
  ['', '/pdf '],
  ['Read this', 'Read this /pdf '],
  ['Read this\n', 'Read this\n/pdf '],
  ['/', '/pdf '],
  ['Read this /p', 'Read this /pdf '],
  ['See /usr/b', 'See /usr/b /pdf '],
  ['either/or', 'either/or /pdf '],
  ['/pdf and', '/pdf and /pdf '],
])('a skill completes the name that "%s" ends in, or follows it', (text, expected) =>
  expect(insertSlashSkill(text, 'pdf')).toBe(expected),
)
