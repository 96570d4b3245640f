/*
 * Checks that drafts lose stray characters and surplus digits and start with one "#".
 */
import { expect, test } from 'vitest'
import { normalizeHexDraft } from './hex-draft'

test.each([
  ['##FF00zz99aa', '#FF0099'],
  ['228be6', '#228be6'],
  ['', '#'],
])('"%s" becomes "%s"', (typed, draft) => expect(normalizeHexDraft(typed)).toBe(draft))
