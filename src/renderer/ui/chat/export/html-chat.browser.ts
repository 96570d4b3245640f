/*
 * Opens exported pages in real frames, so that their own scripts and styles run, and checks what a
 * reader would find there. One test steps through nested forks, one puts markup into names, texts
 * and tool data, and one measures a drawn formula. `open` waits for the load event, by which time
 * the page's script has drawn its threads.
 */
import { expect, test } from 'vitest'
import type { Message } from '../../../../shared/session/message'
import { formatChatAsHtml, formatChatAsInteractiveHtml } from './html-chat'

const say = (id: string, text = id): Message => ({ id, role: 'assistant', contentParts: [{ type: 'text', text }] })

async function open(pieces: string[]): Promise<Document> {
  const frame = document.createElement('iframe')
  const loaded = new Promise(resolve => frame.addEventListener('load', resolve))
  // Loading begins when the frame is appended, so the listener is set before that. A `srcdoc`
  // frame shares the origin of the test, which is why its document can be read.
  frame.srcdoc = pieces.join('')
  document.body.append(frame)
  await loaded
  return frame.contentDocument as Document
}
/**
 * Texts and fork positions come in the order of the page, so one list shows both the messages and
 * where each navigation stands.
 */
const read = (page: Document) =>
  [...page.querySelectorAll('.markdown, .parlane-fork-position')].map(element => element.textContent)

test('on an exported page people step through the branches, and an empty one is not offered twice', async () => {
  // Gives l0, l1 and l2, of which only l1 holds messages. l0 is the branch on screen: its message
  // `b` stands in the thread, so its own list is empty. l2 really has none.
  const lists = [[], ['x', 'y'], []].map((ids, index) => ({ id: `l${index}`, messages: ids.map(id => say(id)) }))
  const forks = {
    a: { position: 0, lists, createdAt: 1 },
    x: {
      position: 0,
      lists: [
        { id: 'm0', messages: [] },
        { id: 'm1', messages: [say('z')] },
      ],
      createdAt: 1,
    },
  }
  const page = await open(
    await formatChatAsInteractiveHtml('Chat', [{ name: 'One', messages: [say('a'), say('b')] }], forks),
  )
  const click = (name: string, index = 0) =>
    page.querySelectorAll<HTMLElement>(`[aria-label="${name}"]`)[index]?.click()
  expect(read(page)).toEqual(['a', '1 / 3', 'b'])
  click('Next reply')
  expect(read(page)).toEqual(['a', '2 / 3', 'x', '1 / 2', 'y'])
  click('Next reply', 1)
  expect(read(page)).toEqual(['a', '2 / 3', 'x', '2 / 2', 'z'])
  click('Next reply')
  expect(read(page)).toEqual(['a', '3 / 3'])
  click('Next reply')
  // Leaving the empty l2 removes it. Two branches remain, and the step wraps round to l0, hence 1
  // / 2.
  expect(read(page)).toEqual(['a', '1 / 2', 'b'])
  click('Previous reply')
  // The inner fork still shows `z`, because the whole rest of the thread, inner choice included,
  // went back into l1 when it was left.
  expect(read(page)).toEqual(['a', '2 / 2', 'x', '2 / 2', 'z'])
})

test('no text can act or end something on an exported page', async () => {
  // Ends a script, starts one that would change the title, and adds a tag and a bare ampersand, so
  // it tries both the HTML escaping and the embedded JSON.
  const nasty = '</script><script>document.title = "taken"</script><b>&'
  const message: Message = {
    ...say('a', nasty),
    files: [{ id: '1', name: nasty, fileType: '' }],
    contentParts: [
      { type: 'text', text: nasty },
      { type: 'tool-call', toolCallId: 'c', toolName: nasty, state: 'result', args: { nasty }, result: nasty },
    ],
  }
  const threads = [{ name: nasty, messages: [message] }]
  for (const pieces of [
    await formatChatAsHtml(nasty, threads),
    await formatChatAsInteractiveHtml(nasty, threads, undefined),
  ]) {
    const page = await open(pieces)
    expect(page.title).toBe(nasty)
    expect(page.querySelector('h2')?.textContent).toBe(`1. ${nasty}`)
    expect(page.querySelector('.tool-call > b')?.textContent).toBe(nasty)
    expect(page.querySelector('li')?.textContent).toBe(nasty)
    expect(page.querySelector('.markdown')?.textContent).toContain('</script>')
  }
})

test('the root sign of a formula is drawn on an exported page', async () => {
  const threads = [{ name: 'One', messages: [say('a', '$\\sqrt{\\pi}$')] }]
  const page = await open(await formatChatAsHtml('Chat', threads))
  // An svg in the markup doesn't prove that it takes up any room, so its height on the page is
  // measured.
  expect(page.querySelector('.sqrt svg')?.getBoundingClientRect().height).toBeGreaterThan(10)
})
