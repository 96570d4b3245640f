/*
 * Checks how the unfinished end of a text is completed, without drawing anything. The first table
 * lists endings that must change, either closed or held back; the second lists texts that must
 * come back exactly as they went in.
 */
import { expect, test } from 'vitest'
import { completeEnd } from './complete-end'

const fence = '```'

// Half of a closing mark is dropped before the whole one is added: in "Some **bold*" the last
// asterisk matches nothing open, so the text is cut there and gets "**".
test.each([
  ['closes emphasis', 'Some **bold te', 'Some **bold te**'],
  ['closes what is half closed', 'Some **bold*', 'Some **bold**'],
  ['closes marks within marks', '***a `b', '***a `b`***'],
  ['closes an address', 'See **[the docs](https://example.com/a_b', 'See **[the docs](https://example.com/a_b)**'],
  ['waits with a picture', 'See ![a picture](data:image/png;base64,AAAA', 'See'],
  ['waits with the name of a picture', 'See ![a picture]', 'See'],
  ['waits with a formula', 'So \\(x + y', 'So'],
  ['waits with a formula in dollars', 'So $\\frac{a}{b', 'So'],
  ['waits with a mark that may become a list', 'Items:\n-', 'Items:'],
  ['waits with a list that begins with a formula', 'Items:\n- $x', 'Items:'],
  ['waits with a heading', 'Text\n\n##', 'Text'],
  ['waits with the language of code', `Text\n\n${fence}type`, 'Text'],
  ['waits with a fence that is being closed', `${fence}js\na\n\`\``, `${fence}js\na`],
  ['waits with the first row of a table', 'Text\n\n| a | b', 'Text'],
  ['waits with the dashes of a table', 'Text\n\n| a | b |\n|---|', 'Text'],
])('%s', (_, text, expected) => expect(completeEnd(text)).toBe(expected))

// A row of dashes waits only while it has fewer cells than the row above: "|---|---" has two, like
// "| a | b |", so it stays.
test.each([
  ['a table', '| a | b |\n|---|---'],
  ['the next row of a table', '| a | b |\n|---|---|\n| c'],
  ['signs that are none', 'It is 2*3 = 6, snake_case * 5, \\*x and [1, 2'],
  ['money', 'It costs $5 or'],
  ['closed marks', '**a** _b_ `**c` $x_1$ [d](e_f) ~~g~~'],
  ['code', `${fence}js\nconst a = **b`],
  ['closed code', `${fence}js\na\n${fence}`],
  ['indented code', 'Text\n\n    a **b'],
  ['a formula of several lines', '$$\na_1 **b'],
])('leaves %s as it is', (_, text) => expect(completeEnd(text)).toBe(text))
