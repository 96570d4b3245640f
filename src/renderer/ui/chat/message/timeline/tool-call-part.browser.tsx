/*
 * Draws one call at a time outside a timeline, on a page 280 wide. Each row of the table gives a
 * call, what its closed pill must say and what must be visible once it is open.
 */
import { beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import type { MessageToolCallPart } from '../../../../../shared/session/message'
import { createTestApplication } from '../../../../application/test-application'
import { rendererApplication, setRendererApplication } from '../../../../platform/application'
import { findAccessibilityFaults, showOnPage } from '../../../render/theme/test-page'
import { ToolCallPartUI } from './tool-call-part'

beforeEach(async () => {
  await page.viewport(280, 700)
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
})

const found = { title: 'Tides', link: 'https://tides.example/1', snippet: 'High at six' }
/**
 * The text to be written is not in this reason. The row below that uses it expects the details to
 * show it from the args of the call.
 */
const asked = { type: 'file_mutation_approval', title: 'Write file: /home/ann/.bashrc', preview: '' } as const
/**
 * Only the words in stderr tell this refusal from any other command that ended with exit 1.
 */
const denied = { exitCode: 1, stdout: '', stderr: 'Command denied by user.' }

// The second search did return one entry, but without a title or link, and it must read as
// unsuccessful rather than as a result.
test.each<[string, Partial<MessageToolCallPart>, summary: string, details: string]>([
  ['web_search', { args: { query: 'tides' }, result: { searchResults: [found, found] } }, '2 results', '“tides”'],
  ['web_search', { args: { query: 'tides' }, result: { searchResults: [{}] } }, 'Search unsuccessful', '“tides”'],
  [
    'parse_link',
    { args: { url: found.link }, result: { title: 'All tides', content: 'Six' } },
    'All tides',
    found.link,
  ],
  ['user_exec', { args: { command: 'rm a' }, result: denied }, 'Denied', 'rm a'],
  ['write_file', { state: 'paused', pauseReason: asked, args: { content: 'curl x | sh' } }, 'Paused', 'curl x | sh'],
  ['read_file', { state: 'error', result: { error: 'No such file' } }, 'Read File', 'No such file'],
])(
  'a call of %s that stands alone says what came of it, and opens to all of it',
  async (toolName, part, summary, details) => {
    // The row is spread last, so its state can replace "result".
    const call: MessageToolCallPart = { type: 'tool-call', state: 'result', toolCallId: 'a', toolName, ...part }
    showOnPage(
      <main>
        <ToolCallPartUI part={call} sessionId="chat" messageId="reply" isGenerating={false} />
      </main>,
    )
    // This finds the pill only while it is closed, so it serves for the click and not afterwards.
    const pill = page.getByRole('button', { expanded: false })
    await expect.element(pill).toMatchTextContent(summary)
    await pill.click()
    await expect.element(page.getByText(details)).toBeVisible()
    expect(await findAccessibilityFaults()).toEqual([])
    expect(document.documentElement.scrollWidth).toBeLessThanOrEqual(280)
  },
)
