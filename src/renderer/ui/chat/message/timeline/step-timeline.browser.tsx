/*
 * Draws the timeline of a reply in a real browser and checks it as people meet it: with the
 * keyboard, by what is in view and by which steps are drawn again. timeline() wraps the parts in a
 * message, showOnPage puts that on the page, and the draw it returns hands in a later state of the
 * same reply. What was opened is kept by message id across the tests of this file, so a test that
 * needs closed rows takes care that its id or its parts are new.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { Message, MessageToolCallPart } from '../../../../../shared/session/message'
import { createTestApplication } from '../../../../application/test-application'
import { rendererApplication, setRendererApplication } from '../../../../platform/application'
import { platform } from '../../../../platform/desktop/platform'
import { findAccessibilityFaults, showOnPage } from '../../../render/theme/test-page'
import type { StepPart } from '../timeline-layout/timeline-layout'
import { revealPausedStep } from '../tool-calls/paused-step'
import { StepTimelineUI } from './step-timeline'

// Sets the width back as well, since a test may have left the page 280 wide.
beforeEach(async () => {
  await page.viewport(900, 900)
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
})

/**
 * The random id keeps calls of the same tool apart. A test that needs the id reads it from the
 * part it got.
 */
const call = (toolName: string, changes: Partial<MessageToolCallPart> = {}): MessageToolCallPart => {
  return { type: 'tool-call', state: 'result', toolCallId: crypto.randomUUID(), toolName, ...changes }
}

/**
 * The same array goes in as contentParts and as parts. StepTimelineUI finds the live thought by
 * identity, so copies of the parts would never count as live.
 */
function timeline(contentParts: StepPart[], changes: Partial<Message> = {}) {
  const message: Message = { id: 'reply', role: 'assistant', contentParts, ...changes }
  return (
    <main className="p-4">
      <StepTimelineUI message={message} sessionId="chat" parts={contentParts} />
    </main>
  )
}

const found = { title: 'Tides', link: 'https://tides.example/1', snippet: 'High at six' }
/**
 * A mix of thoughts, finished, failed, paused and abandoned calls, with long texts and a long tool
 * name that could push the page too wide.
 */
const steps: StepPart[] = [
  { type: 'reasoning', text: `Where to look?\n${'A long thought. '.repeat(300)}`, duration: 65_000 },
  call('web_search', { args: { query: 'tides' }, result: { searchResults: Array(9).fill(found) } }),
  call('parse_link', { args: { url: found.link }, result: { content: 'High water\n'.repeat(50) } }),
  call('run_command', { args: { command: 'cat a' }, result: { exitCode: 1, stdout: '', stderr: 'No such file' } }),
  call('write_file', { args: { file_path: 'a.md', content: 'a' }, result: { success: true }, duration: 2000 }),
  call('mcp__a_server_with_a_long_name__and_a_tool_with_one', { state: 'error', result: { error: 'Out of order' } }),
  call('user_exec', {
    state: 'paused',
    pauseReason: {
      type: 'user_exec_approval',
      command: 'rm -r build',
      workdir: '/home/ann',
      explanation: 'Deletes it',
    },
  }),
  call('write_file', { state: 'paused', args: { content: 'A line\n'.repeat(99) } }),
  call('list_files', { state: 'call' }),
]

test.each([
  [{ colorScheme: 'light' }, 900],
  [{ colorScheme: 'dark', dir: 'rtl' }, 280],
  [{ colorScheme: 'dark' }, 900],
  [{ colorScheme: 'light', dir: 'rtl' }, 280],
] as const)(
  'every step opens with the keyboard and can be read by everybody (%o, %i wide)',
  async (appearance, width) => {
    await page.viewport(width, 900)
    // The four runs share these steps, so each takes a new message id; otherwise the rows that one
    // run opened would be open in the next.
    showOnPage(timeline(steps, { id: crypto.randomUUID(), isStreamingMode: true }), appearance) // Nothing is open yet.
    await expect.element(page.getByRole('listitem').first()).toBeVisible()
    // The list is taken once, before the first row opens, so buttons that appear inside opened
    // steps are not pressed as well.
    for (const row of page.getByRole('button', { expanded: false }).elements().toReversed()) {
      ;(row as HTMLElement).focus()
      await userEvent.keyboard('{Enter}')
    }
    for (const text of ['No such file', 'Out of order', /rm -r build\s+Working directory: \/home\/ann/]) {
      await expect.element(page.getByText(text)).toBeInTheDocument()
    }
    // As many links as the search has hits.
    expect(page.getByRole('link').elements()).toHaveLength(9)
    expect(await findAccessibilityFaults()).toEqual([])
    // Nothing may make the page scroll sideways, even at 280.
    expect(document.documentElement.scrollWidth).toBeLessThanOrEqual(width)
  },
)

test('a result that was too long for its message is read when the step opens', async () => {
  const stored = JSON.stringify({ searchResults: [found] })
  // The message holds JSON that breaks off in the middle, and the whole is given out for this key
  // alone. The link can therefore appear only if the step has read the stored result.
  vi.spyOn(platform, 'getStoreBlob').mockImplementation(async key => (key === 'tool:1' ? stored : null))
  showOnPage(timeline([call('web_search', { result: '{"searchResults":[{"ti', resultStorageKey: 'tool:1' })]))
  await page.getByRole('button', { name: 'Web Search' }).click()
  await expect.element(page.getByRole('link', { name: 'Tides' })).toHaveAttribute('href', found.link)
})

test('whoever is led to a waiting call finds it open, and in the middle of the view', async () => {
  // Sixty calls on either side keep the waiting one out of the 600 pixels of the box until
  // something scrolls to it.
  const many = Array.from({ length: 60 }, () => call('read_file'))
  const waiting = call('run_command', {
    state: 'paused',
    pauseReason: { type: 'user_exec_approval', command: 'rm -r \u202Ebuild' },
  })
  showOnPage(<div style={{ height: 600, overflow: 'auto' }}>{timeline([...many, waiting, ...many])}</div>)
  const row = page.getByRole('button', { name: 'Run Command · Paused' })
  // The row has to be on the page before anything can lead to it.
  await expect.element(row).toBeInTheDocument()
  await revealPausedStep('chat', 'reply', waiting.toolCallId)
  // The command holds a right-to-left override, which is invisible and would turn the order of the
  // letters after it. It is expected spelled out as U+202E.
  await expect.element(page.getByText('rm -r U+202Ebuild')).toBeInViewport()
  // One click leaves the row closed, so it was open before.
  await row.click()
  await expect.element(row).toHaveAttribute('aria-expanded', 'false')
})

test('a reply that grows draws only the step that changed', async () => {
  let draws = 0
  const counted = Array.from({ length: 50 }, () => {
    // Whoever draws the step has to read its tool name, so the getter counts draws.
    const get = () => {
      draws++
      return 'read_file'
    }
    return Object.defineProperty(call(''), 'toolName', { get })
  })
  // Both draws use the same fifty part objects; only the message and the thought are new.
  const grow = (text: string) => timeline([...counted, { type: 'reasoning', text }], { generating: true })
  const { draw } = showOnPage(grow('One'))
  await expect.element(page.getByText('One')).toBeVisible()
  // The first draw reads every name and does not count.
  draws = 0
  draw(grow('One two'))
  await expect.element(page.getByText('One two')).toBeVisible()
  expect(draws).toBe(0)
})

test('the newest words of a thought stay in view, and once it has ended it stays so', async () => {
  // Of these 730 characters the summary keeps the last 300, which are still too wide for the row.
  const words = `First ${'and then '.repeat(80)}last`
  const thought: StepPart = { type: 'reasoning', text: words }
  const { draw } = showOnPage(timeline([thought], { generating: true }))
  await expect.element(page.getByText('Thinking')).toBeVisible()
  const line = page.getByText(/last$/).element()
  const [{ right }, row] = [line.getBoundingClientRect(), line.parentElement?.getBoundingClientRect()]
  // With 0 digits the two edges may differ by less than half a pixel.
  expect(right).toBeCloseTo(row?.right ?? 0, 0)
  // While the reply has a status no part is live, so the thought ends. The next draw takes the
  // status away, and useIsThinking must still remember the end.
  draw(timeline([thought], { generating: true, status: [{ type: 'retrying', attempt: 1, maxAttempts: 3 }] }))
  await expect.element(page.getByText('Deeply thought')).toBeVisible()
  draw(timeline([thought], { generating: true }))
  await expect.element(page.getByText('Thinking')).not.toBeInTheDocument()
})

test('a thought can be copied while it is open, all of it', async () => {
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  // The closed row shows only the first line, but all 4815 characters must reach the clipboard.
  const text = `Where to look?\n${'A long thought. '.repeat(300)}`
  showOnPage(timeline([{ type: 'reasoning', text }]))
  await page.getByRole('button', { name: 'Deeply thought' }).click()
  await page.getByRole('button', { name: 'Copy reasoning content' }).click()
  expect(write).toHaveBeenCalledExactlyOnceWith(text)
  // The copy button stands beside the row's button and not inside it, so pressing it does not fold
  // the thought.
  await expect.element(page.getByRole('button', { name: 'Deeply thought' })).toHaveAttribute('aria-expanded', 'true')
})
