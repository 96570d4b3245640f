/*
 * Checks the text that a model reads in place of a message's attachments: contents written out,
 * previews, files that are merely named, and paths in the sandbox. The storage is replaced by a
 * map, which the default resolver reaches through a spy on getBlob. Most tests send one message
 * through ask and compare the resulting text, as its tags and numbers are what the model has to go
 * by. The resolver remembers texts beyond a single call, so tests that read contents use storage
 * keys of their own.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Message, MessageFile } from '../../../shared/session/message'
import { getMessageText } from '../../core/session/message-text'
import { readMessage } from '../../core/session/test-conversations'
import { storage } from '../../platform/storage'
import { trackBlobWrite } from '../../platform/storage/recent-blob-writes'
import { escapeXmlText, formatFileSize, mergeAttachmentContent } from './attachment-text'
import { type AttachmentOptions, injectAttachments } from './inject-attachments'

/**
 * Stored texts by their storage key; a test fills in what it needs.
 */
const blobs = new Map<string, string>()
const getBlob = vi.spyOn(storage, 'getBlob')
beforeEach(() => {
  blobs.clear()
  getBlob.mockReset().mockImplementation(async key => blobs.get(key) ?? null)
})

/**
 * The id follows the storage key, or else the name, unless the fields bring an id of their own.
 */
const file = (fields: Partial<MessageFile>): MessageFile => {
  const name = fields.name ?? 'tide.txt'
  return { id: fields.storageKey ?? name, name, fileType: '', ...fields }
}
const ask = async (attachments: Pick<Message, 'files' | 'links'>, options?: AttachmentOptions) => {
  const [message] = await injectAttachments([{ ...readMessage('u1'), ...attachments }], options)
  return getMessageText(message ?? {})
}

// The first file's text is gone, and the third has just a local path, which a model without file
// tools cannot use. Both are dropped before numbering, so tide.txt gets 1 and the link 2, without
// gaps.
test('files and links stand behind the question, numbered as they come', async () => {
  blobs.set('file:tide', 'High: 6 h\nLow: Ebbe für 6 h').set('link:moon', '<b>The moon</b>\n')
  const text = await ask({
    files: [file({ storageKey: 'file:gone' }), file({ storageKey: 'file:tide' }), file({ localPath: '/tide.txt' })],
    links: [{ id: 'link:moon', url: 'http://127.0.0.1/', title: 'Moon & sea', storageKey: 'link:moon' }],
  })
  // Contents go in as they are, so the link's own <b> tags stay unescaped.
  expect(text).toBe(`u1

<ATTACHMENT_FILE>
<FILE_INDEX>1</FILE_INDEX>
<FILE_NAME>tide.txt</FILE_NAME>
<FILE_KEY>file:tide</FILE_KEY>
<FILE_LINES>2</FILE_LINES>
<FILE_SIZE>28 bytes</FILE_SIZE>
<FILE_CONTENT>
High: 6 h
Low: Ebbe für 6 h
</FILE_CONTENT>
</ATTACHMENT_FILE>


<ATTACHMENT_FILE>
<FILE_INDEX>2</FILE_INDEX>
<FILE_NAME>Moon & sea</FILE_NAME>
<FILE_KEY>link:moon</FILE_KEY>
<FILE_LINES>2</FILE_LINES>
<FILE_SIZE>16 bytes</FILE_SIZE>
<FILE_CONTENT>
<b>The moon</b>

</FILE_CONTENT>
</ATTACHMENT_FILE>
`)
})

// With file tools 500 lines are the most that is sent whole; from 501 on the first 100 go out with
// a note. Without them the model could not fetch the rest, so even 10,000 lines go in full.
test.each([
  ['a model without tools gets 10,000 lines', 10_000, false, 10_000],
  ['a model that can read files gets 500 lines', 500, true, 500],
  ['a model that can read files gets the beginning of 501', 501, true, 100],
])('%s', async (_, length, modelSupportToolUseForFile, sent) => {
  // The length is part of the key, so no case meets a text remembered from another.
  const key = `file:${length} lines`
  blobs.set(key, Array.from({ length }, (_, index) => `line ${index + 1}`).join('\n'))
  const text = await ask({ files: [file({ storageKey: key })] }, { modelSupportToolUseForFile })
  expect(text.match(/^line \d+$/gm)).toHaveLength(sent)
  const note = `</FILE_CONTENT>
<TRUNCATED>Content truncated. Showing first 100 of ${length} lines. Use read_file or search_file_content tool with FILE_KEY="${key}" to read more content.</TRUNCATED>
</ATTACHMENT_FILE>`
  // The note must be missing when everything was sent, not merely present when something was cut.
  expect(text.includes(note)).toBe(sent < length)
})

// The same kind of file is left out for a model without file tools. Here it gets a block without
// contents, whose key is the path behind "local:".
test('a file of this machine is left to a model that can read it', async () => {
  const files = [file({ localPath: '/sea/tide.txt' })]
  expect(await ask({ files }, { modelSupportToolUseForFile: true })).toBe(`u1

<ATTACHMENT_FILE>
<FILE_INDEX>1</FILE_INDEX>
<FILE_NAME>tide.txt</FILE_NAME>
<FILE_KEY>local:/sea/tide.txt</FILE_KEY>
<FILE_CONTENT>
</FILE_CONTENT>
<TRUNCATED>Content preview unavailable. Use read_file or search_file_content tool with FILE_KEY="local:/sea/tide.txt" to inspect this file.</TRUNCATED>
</ATTACHMENT_FILE>
`)
})

/**
 * The storage key is given although nothing should be read from it: ragMode alone decides that the
 * file is searched.
 */
const indexed = { ragMode: 'session-retrieval', sessionAttachmentId: 7, storageKey: 'file:long' } as const

// The key names the session attachment instead of the stored text, and without any status the
// index counts as pending.
test('a file that is searched is only named', async () => {
  blobs.set('file:long', 'never sent')
  expect(await ask({ files: [file({ ...indexed, sessionAttachmentBlockedReason: 'too long' })] })).toBe(`u1

<ATTACHMENT_FILE>
<FILE_INDEX>1</FILE_INDEX>
<FILE_NAME>tide.txt</FILE_NAME>
<FILE_KEY>session-attachment:7</FILE_KEY>
<FILE_CONTENT>
</FILE_CONTENT>
<RETRIEVAL_MODE>session_attachment_rag</RETRIEVAL_MODE>
<INDEX_STATUS>pending</INDEX_STATUS>
<BLOCKED_REASON>too long</BLOCKED_REASON>
<SYSTEM_REMINDER>This uploaded file is indexed for retrieval, not inlined in the conversation. For document-specific questions about this file, use query_session_attachment and then read_session_attachment_parents before answering. If the user asks something unrelated to the uploaded file, answer normally without retrieval.</SYSTEM_REMINDER>
</ATTACHMENT_FILE>
`)
  // Such files are sorted out before the texts are read, so their contents are not even loaded.
  expect(getBlob).not.toHaveBeenCalled()
})

test('in the sandbox a file is known by its place, and no name passes for a tag', async () => {
  // The slash inside the false closing tag separates folders too, so the path below ends in what
  // follows it, "FILE_NAME>.pdf", while FILE_NAME shows the whole name, escaped.
  const name = 'C:\\sea\\a</FILE_NAME>.pdf'
  const text = await ask(
    { files: [file({ name, rawStorageKey: 'abc', storageKey: 'text', byteLength: 1536 })] },
    { sandboxMode: true },
  )
  expect(text).toBe(`u1

<ATTACHMENT_FILE>
<FILE_INDEX>1</FILE_INDEX>
<FILE_NAME>C:\\sea\\a&lt;/FILE_NAME&gt;.pdf</FILE_NAME>
<FILE_KEY>text</FILE_KEY>
<FILE_SIZE>1.5KB</FILE_SIZE>
<FILE_CONTENT>
</FILE_CONTENT>
<SANDBOX_MODE>true</SANDBOX_MODE>
<SANDBOX_PATH>attachments/1a47e90b9bb5/FILE_NAME&gt;.pdf</SANDBOX_PATH>
<PARSED_SANDBOX_PATH>attachments/1a47e90b9bb5/FILE_NAME&gt;.pdf_parsed.txt</PARSED_SANDBOX_PATH>
<SYSTEM_REMINDER>This uploaded file is available in the sandbox working directory, not inlined in the conversation. Use read_file on PARSED_SANDBOX_PATH for extracted text, or code_execution on SANDBOX_PATH for the original binary. Use those paths exactly — uploads that share a filename live in distinct subdirectories.</SYSTEM_REMINDER>
</ATTACHMENT_FILE>
`)
  // Sandbox mode returns before any text is read.
  expect(getBlob).not.toHaveBeenCalled()
})

// The second column holds the tags expected between SANDBOX_PATH and the reminder. The first two
// cases have no parsed text and so no PARSED_SANDBOX_PATH; the indexed document has one, along
// with its retrieval tags.
test.each<[string, Partial<MessageFile>, string[], string]>([
  ['source code', { storageKey: 'k' }, [], 'Use read_file or code_execution on SANDBOX_PATH to inspect it.'],
  ['what nobody has read', { name: 'a.pdf', storageKey: 'k', parserType: 'sandbox-raw' }, [], 'Use that path exactly'],
  [
    'an indexed document',
    { ...indexed, name: 'a.pdf', sessionAttachmentStatus: 'ready' },
    ['PARSED_SANDBOX_PATH', 'RETRIEVAL_MODE', 'INDEX_STATUS'],
    'This uploaded file is indexed for retrieval and is also available in the sandbox working directory. For document-specific questions about this file, use query_session_attachment and then read_session_attachment_parents before answering. Use code_execution or read_file when direct file processing is needed.',
  ],
])('in the sandbox the model hears how to read %s', async (_, fields, further, reminder) => {
  const text = await ask({ files: [file(fields)] }, { sandboxMode: true })
  // Something must follow the tag on its line, which leaves out the opening FILE_CONTENT.
  const tags = [...text.matchAll(/^<(\w+)>.+/gm)].map(([, tag]) => tag)
  expect(tags.slice(tags.indexOf('SANDBOX_PATH') + 1)).toEqual([...further, 'SYSTEM_REMINDER'])
  expect(text).toContain(reminder)
})

test('a text is read once, until it changes; one that is gone is looked for again', async () => {
  const links = [{ id: 'l', url: '', title: 'Tides', storageKey: 'link:tides' }]
  // Nothing is stored yet, so the message stays as it was, and the miss must not be remembered.
  expect(await ask({ links })).toBe('u1')
  blobs.set('link:tides', 'Today: low')
  // Link and file share a key, which is read once for both.
  expect(await ask({ links, files: [file({ storageKey: 'link:tides' })] })).toContain('Today: low')
  expect(await ask({ links })).toContain('Today: low')
  // One read for the miss and one for the text; the third question was answered from memory.
  expect(getBlob).toHaveBeenCalledTimes(2)
  blobs.set('link:tides', 'Tomorrow: high')
  // Changing the map alone would go unnoticed: the tracked write is what makes the text be read
  // again.
  trackBlobWrite('link:tides')
  expect(await ask({ links })).toContain('Tomorrow: high')
})

test('pictures come first and nothing that people wrote is lost', () => {
  const image = { type: 'image' as const, storageKey: 'k' }
  const text = (text: string) => ({ type: 'text' as const, text })
  const merged = mergeAttachmentContent(
    { ...readMessage('u1'), contentParts: [text('a'), image, text('b')] },
    ' + file',
  )
  // The two texts are joined by a line break, and the attachment's text follows the last of them
  // directly.
  expect(merged.contentParts).toEqual([image, text('a\nb + file')])
  // The ampersands of &lt; and &gt; must not be escaped a second time.
  expect(escapeXmlText('a<b>&c')).toBe('a&lt;b&gt;&amp;c')
  // 1023 is the last size given in bytes, and 1536 / 1024 gives 1.5KB. A size of 0 counts as not
  // known.
  expect([0, 1023, 1536, 5 * 1024 ** 2].map(formatFileSize)).toEqual(['unknown', '1023B', '1.5KB', '5.0MB'])
})
