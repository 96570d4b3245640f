/*
 * Checks that a text shown by ExactText reads on screen as what it really holds. Where order
 * matters, the letters are compared by their measured place, since textContent would not show that
 * a text has been turned around. Commands are tried in pages of both directions, sentences with
 * the signs their languages need, and one test goes beyond the number of pieces that are drawn one
 * by one.
 */
import { expect, test } from 'vitest'
import { showOnPage } from '../theme/test-page'
import { ExactText } from './exact-text'

/** The text as people read it: its characters by their place on screen, codes as one piece. */
function readAsSeen(box: HTMLElement): string {
  // Only the left edge is compared, so the text has to fit on one line.
  const seen: { left: number; text: string }[] = []
  const walker = document.createTreeWalker(box, NodeFilter.SHOW_TEXT)
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    const text = node.textContent ?? ''
    for (let index = 0; index < text.length; index += 1) {
      const range = document.createRange()
      range.setStart(node, index)
      range.setEnd(node, index + 1)
      seen.push({ left: range.getBoundingClientRect().left, text: text.charAt(index) })
    }
  }
  return seen
    .sort((one, other) => one.left - other.left)
    .map(({ text }) => text)
    .join('')
}

test('a text of many strange letters stops no page', async () => {
  // Each text has 200,000 letters that alternate, so none merge into a run, and both pass the
  // limit of 20,000 pieces. The component then returns one plain string with codes in angle
  // brackets.
  for (const [letters, seen] of [
    ['a\u0430', 'a<U+0430>'],
    ['\u200b\u200c', '<U+200B><U+200C>'],
  ] as const) {
    const { draw } = showOnPage(
      <p id="many">
        <ExactText text={letters.repeat(100_000)} />
      </p>,
    )
    await expect.poll(() => document.getElementById('many')?.textContent?.startsWith(seen + seen)).toBe(true)
    // The next round looks for the same id and must not find this text.
    draw(null)
  }
})

// The last column is read from left to right, so a Hebrew word appears there with its letters
// reversed, while the words around it keep their order. A letter that repeats is named once with
// its count, as in U+200B×2.
test.each([
  ['a text that turns around', 'rm \u202egpj.x\u202c a', 'rm U+202Egpj.xU+202C a'],
  ['letters that take no room', 'ls\u200b\u200b a\u00adb\ufe0f', 'lsU+200B×2 aU+00ADbU+FE0F'],
  ['blanks that are none', 'rm\u00a0-r\u3000a\rb', 'rmU+00A0-rU+3000aU+000Db'],
  ['names that run from right to left', 'cp /אב/גד הו', 'cp /בא/דג וה'],
  ['a sign between such names', 'אב\u200fגד', 'באU+200Fדג'],
  ['a host with a letter of another alphabet', 'curl p\u0430ypal.com', 'curl p\u0430 Cyrillicypal.com'],
  ['signs that pass for those of a command', 'curl a.com\u2215b \u2212x', 'curl a.comU+2215b U+2212x'],
  ['dots and slashes', './a/../b.', './a/../b.'],
])('%s can not be taken for another one, in any window', async (_, text, seen) => {
  for (const dir of ['ltr', 'rtl'] as const) {
    // A new id each round, so that the wait can't end with the text drawn before.
    const name = `${dir}-${crypto.randomUUID()}`
    showOnPage(
      <p id={name} dir="ltr" className="w-200 font-mono whitespace-pre-wrap">
        <ExactText text={text} />
      </p>,
      { dir },
    )
    await expect.poll(() => document.getElementById(name)).not.toBeNull()
    expect(readAsSeen(document.getElementById(name) as HTMLElement)).toBe(seen)
  }
})

// The first two come out unchanged, as their joiners stand between emojis or Persian letters. In
// the third the same kind of sign follows a plain letter or a blank, where it joins nothing, and
// is named.
test.each([
  ['« Oui » – −5 °C ❤️ 👩‍💻 👍🏽', '« Oui » – −5 °C ❤️ 👩‍💻 👍🏽'],
  ['می‌خواهم', 'می‌خواهم'],
  ['Tea\u200b\u{e0041} \ufe0f\ufe0f', 'TeaU+200BU+E0041 U+FE0F×2'],
])('a sentence keeps what it is written with, and hides nothing: %s', async (text, seen) => {
  const name = crypto.randomUUID()
  showOnPage(
    <p id={name}>
      <ExactText isProse text={text} />
    </p>,
  )
  await expect.poll(() => document.getElementById(name)?.textContent).toBe(seen)
})

test('a sentence is read as its language runs, and nothing turns it around', async () => {
  showOnPage(
    <p id="sentence" className="[unicode-bidi:plaintext]">
      <ExactText isProse text={'אב גד\u202d הו'} />
    </p>,
  )
  await expect.poll(() => document.getElementById('sentence')).not.toBeNull()
  // The first Hebrew letter sets the direction, so the first word stands rightmost. The override
  // is drawn as its code and no longer acts on what follows.
  expect(readAsSeen(document.getElementById('sentence') as HTMLElement)).toBe('וה U+202Dדג בא')
})
