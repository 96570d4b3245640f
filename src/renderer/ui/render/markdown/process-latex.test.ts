/*
 * Checks how dollars and brackets are rewritten for the parser: first whole texts with their exact
 * results, then code that must come out unchanged, then text right behind code that must still be
 * rewritten. The last test feeds one text in growing pieces and compares each step with a reading
 * from scratch.
 */
import { expect, test } from 'vitest'
import { type ProcessedText, processGrowingLaTeX, processLaTeX } from './process-latex'

const fence = '```'

// Two dollars pair up only without a space inside the marks and without a digit behind the second.
// So `$5 to $10` fails on the space before the second dollar, and `$5/$10` on the 1 after it. In
// `$HOME and $PATH` the last dollar stays bare, because a later one may still close it.
test.each([
  ['money', 'It costs $5.', 'It costs \\$5.'],
  ['money that is escaped already', 'It costs \\$5.', 'It costs \\$5.'],
  ['a formula', 'Take $2x$ and $5.', 'Take $2x$ and \\$5.'],
  ['two amounts in one line', 'from $5 to $10, or $5/$10', 'from \\$5 to \\$10, or \\$5/\\$10'],
  ['amounts beside a formula', '$5 or $6 for $x$, not 7 $ or 8 $', '\\$5 or \\$6 for $x$, not 7 \\$ or 8 \\$'],
  ['names with a dollar', '$HOME and $PATH\nhere', '\\$HOME and $PATH\nhere'],
  ['a formula over two lines', 'So $a\n+ b$ holds', 'So $a\n+ b$ holds'],
  ['brackets', 'Inline \\(x+1\\), display \\[y\\]', 'Inline $x+1$, display $$y$$'],
  ['brackets on lines of their own', '- \\[\n  x\n  \\]\n- b', '- $$\n  x\n  $$\n- b'],
  ['a quoted formula', '> \\[\n> x\n> \\]', '> $$\n> x\n> $$'],
  ['marks beside a formula of several lines', '$$ a\n = b % why\n + c $$\n\ntext', '$$ a = b + c $$\n\ntext'],
  ['a bracket that nothing closes', 'an \\[x and \\(y\n\\)', 'an \\[x and \\(y\n\\)'],
  ['words that look like a placeholder', '<<LATEX_0>> \uE000 `$1` $2', '<<LATEX_0>> \uE000 `$1` \\$2'],
])('%s', (_, text, expected) => expect(processLaTeX(text)).toBe(expected))

test.each([
  ['a fence', `${fence}sh\necho $1 \\(x\\)\n${fence}`],
  ['a fence with tildes', '~~~\necho $1\n~~~'],
  ['a fence that holds a fence', `${fence}\`\n${fence}\n$1\n${fence}\n$2\n${fence}\``],
  ['a fence that is still being written', `${fence}sh\necho $1`],
  ['a fence in a list', `1. First\n\n   ${fence}\n   $1\n   ${fence}`],
  ['a fence in a quote', `> ${fence}\n> $1\n> ${fence}`],
  ['indented code', 'So:\n\n    echo $1\n\n\techo $2'],
  ['a span', 'Type `$1` here'],
  ['a span of two backticks', 'Type ``a ` $1`` here'],
  ['a span over two lines', 'Type `echo\n$1` here'],
])('leaves %s as it is', (_, text) => expect(processLaTeX(text)).toBe(text))

// Only the end is compared. Five spaces in the nested list are the indent of its item, not of
// code, so that `$2` is money.
test.each([
  ['text after a fence', `${fence}\n$1\n${fence}\n$2`, '\n\\$2'],
  ['text after a fence that its list ends', `- ${fence}\n  $1\n$2`, '\n\\$2'],
  ['text deep in a list', '1. a\n   - b\n\n     costs $2', 'costs \\$2'],
  ['a lone backtick', 'a ` b $2', 'b \\$2'],
])('finds %s', (_, text, expected) => expect(processLaTeX(text)).toContain(expected))

test('a text that grows is read as it would be at once', () => {
  // Blank lines within a fence and between `$$`, and a `\[` whose mate comes a paragraph later,
  // are places where settling too early could change the result.
  const text = [
    'It costs $5 and `$6`, so \\(x\\).',
    `- a list\n\n  ${fence}sh\n  echo $1\n\nand\n  ${fence}`,
    '$$\na\n\nb = $5\n$$',
    'Then \\[c\n+ d\\] and $7.',
    `${fence}\n\nText $1\n${fence}`,
    'An open \\[ bracket',
    'and $8 \\] later',
  ].join('\n\n')
  let processed: ProcessedText | undefined
  // Cuts after every character, so also between a backslash and its bracket or within a fence.
  for (let length = 1; length <= text.length; length++) {
    processed = processGrowingLaTeX(text.slice(0, length), processed)
    expect(processed.source).toBe(processLaTeX(text.slice(0, length)))
  }
  // Without this the test would pass even if nothing ever settled and each step read everything
  // again.
  expect(processed?.settled.text).toContain('Then')
})
