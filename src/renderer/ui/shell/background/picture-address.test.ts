/*
 * Checks which addresses count as pictures and how an accepted one is written for CSS, so that
 * quotes, backslashes and spaces cannot end its text early.
 */
import { expect, test } from 'vitest'
import { isPictureAddress, toCssPicture } from './picture-address'

// The second value is undefined where isPictureAddress has to refuse the address.
test.each([
  ['https://pictures.test/a b.png?"', 'url("https://pictures.test/a%20b.png?%22")'],
  ['data:image/png;base64,AA==', 'url("data:image/png;base64,AA==")'],
  ['blob:https://page.test/1', 'url("blob:https://page.test/1")'],
  ['https://a.test/"); color: red; --x: url("\\', 'url("https://a.test/%22);%20color:%20red;%20--x:%20url(%22%5C")'],
  ['javascript:alert(1)', undefined],
  ['data:text/html,<script>', undefined],
  ['file:///home/me/secret.png', undefined],
  ['//host.test/a.png', undefined],
])('%s becomes %s', (address, value) =>
  expect(isPictureAddress(address) ? toCssPicture(address) : undefined).toBe(value),
)
