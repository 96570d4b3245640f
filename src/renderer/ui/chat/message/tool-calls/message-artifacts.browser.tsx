/*
 * Draws the artifacts of a made-up reply in a real browser, to check how a picture file is sized
 * and what appears when its bytes are no picture. The file's content comes from a mock of the
 * platform's read, so no file has to exist. The mock must be in place before the component is
 * drawn, because that starts reading in an effect.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import type { Message } from '../../../../../shared/session/message'
import { platform } from '../../../../platform/desktop/platform'
import { showOnPage } from '../../../render/theme/test-page'
import { MessageArtifactsUI } from './message-artifacts'

const handOver = (file_path: string): Message => ({
  id: 'reply',
  role: 'assistant',
  contentParts: [
    {
      type: 'tool-call',
      state: 'result',
      toolCallId: 'a',
      toolName: 'create_download',
      result: { downloadable: true, file_path },
    },
  ],
})

async function show(file: string, content: string): Promise<void> {
  vi.spyOn(platform, 'sandboxReadFileBytes').mockResolvedValue({
    success: true,
    bytes: new TextEncoder().encode(content),
  })
  showOnPage(<MessageArtifactsUI message={handOver(`/home/me/parlane-sandbox/a/${file}`)} sessionId="chat" />)
}

// The wide chart is held to 25rem, which is 400 px at 16 px per rem, and 1200 by 300 then shrinks
// to 400 by 100. The drawing without a size gets 150 by 150 from the browser, its square shape
// fitted into the default 300 by 150.
test.each([
  ['width="1200" height="300"', { width: 400, height: 100 }],
  ['viewBox="0 0 24 24"', { width: 150, height: 150 }],
])('a picture is shown as it is, no wider than 400 px (%s)', async (attributes, size) => {
  await show('chart.svg', `<svg xmlns="http://www.w3.org/2000/svg" ${attributes}/>`)
  const picture = page.getByRole('img', { name: 'chart.svg' })
  // Polled, as the size settles only after the bytes are read and the picture has loaded.
  await expect.poll(() => picture.element().getBoundingClientRect()).toMatchObject(size)
})

// Reading succeeds here. It is the browser that fails to decode the bytes, and the image's error
// event brings up the text.
test('a picture that is none says so', async () => {
  await show('chart.png', 'Not a picture')
  await expect.element(page.getByText('Preview not available')).toBeVisible()
})
