/*
 * Shows generated messages with their totals and a table, and stores them as a chat on request.
 * The messages belong to the page above; only the typed name and the saving flag are kept here.
 * Saving strips the token counts, creates the session, and then switches to it by the id that
 * comes back. The table's columns are defined outside the component, so they are the same array on
 * every draw.
 */
import { Button, TextInput } from '@mantine/core'
import { IconDeviceFloppy } from '@tabler/icons-react'
import { useMemo, useState } from 'react'
import { getMessageText } from '../../../core/session/message-text'
import { switchCurrentSession } from '../../../engine/actions/switch-session'
import { rendererApplication } from '../../../platform/application'
import { getLogger } from '../../../platform/logging/logger'
import { LongTable } from '../long-table'
import { Mark, type Tone } from '../mark'
import { Metric } from '../metric'
import { type FakeMessage, stripEstimatedTokens, sumTokens } from './generate-conversation'

const log = getLogger('context-generator')

/** What was made, and the way into a chat. */
export function GeneratedMessages({ messages }: { messages: readonly FakeMessage[] }) {
  const [name, setName] = useState('')
  const [isSaving, setSaving] = useState(false)
  // Stands above the early return because hooks must run on every render, even with no messages.
  const total = useMemo(() => sumTokens(messages), [messages])
  // Also keeps the average further down from dividing by zero.
  if (messages.length === 0)
    return (
      <p className="rounded-md border border-line p-8 text-center text-tint-tertiary">
        No messages generated yet. Configure settings above and click "Generate" to create test context.
      </p>
    )

  const save = async () => {
    // The button shows as loading from here on and takes no clicks, so one press does not make two
    // chats.
    setSaving(true)
    try {
      // A name of blanks counts as none. Ten messages with 4000 tokens are then called "Test
      // Context (10 msgs, 4,000 tokens)", with the separator of the user's locale.
      const { id } = await rendererApplication.sessions.createSession({
        name: name.trim() || `Test Context (${messages.length} msgs, ${total.toLocaleString()} tokens)`,
        type: 'chat',
        messages: stripEstimatedTokens(messages),
      })
      switchCurrentSession(id)
    } catch (error) {
      // A failure goes to the log only. The messages and the name stay, so saving can be tried
      // again.
      log.error('The generated chat could not be stored:', error)
    }
    // Reached after success and failure alike, since the catch does not throw again; otherwise the
    // button would go on loading.
    setSaving(false)
  }
  return (
    <section className="flex flex-col gap-4 rounded-md border border-line p-4">
      <div className="grid grid-cols-1 gap-3 sm:grid-cols-3">
        <Metric label="Messages" value={messages.length} />
        <Metric label="Total Tokens" value={total.toLocaleString()} />
        <Metric label="Avg Tokens/Message" value={Math.round(total / messages.length)} />
      </div>
      <div className="flex flex-wrap gap-2">
        <TextInput
          className="min-w-0 flex-1 basis-48"
          placeholder="Session name (optional)"
          aria-label="Session name (optional)"
          value={name}
          onChange={event => setName(event.currentTarget.value)}
        />
        <Button leftSection={<IconDeviceFloppy size={16} />} loading={isSaving} onClick={save}>
          Save as Session
        </Button>
      </div>
      <LongTable
        label="Generated messages"
        height={400}
        columns={columns}
        rows={messages}
        keyOf={({ id }) => id}
        empty=""
      />
    </section>
  )
}

/**
 * Typed by role, so a role added to Message does not compile until it has a tone here.
 */
const TONES: Record<FakeMessage['role'], Tone> = {
  system: 'warning',
  user: 'brand',
  assistant: 'success',
  tool: 'gray',
}
const LONGEST_PREVIEW = 100

const columns = [
  {
    title: '#',
    className: 'w-15 max-sm:hidden',
    // The index starts at 0 and the shown number at 1.
    draw: (_: FakeMessage, index: number) => <span className="text-tint-tertiary">{index + 1}</span>,
  },
  {
    title: 'Role',
    className: 'w-25',
    draw: ({ role }: FakeMessage) => <Mark tone={TONES[role]}>{role}</Mark>,
  },
  { title: 'Tokens', className: 'w-20', draw: ({ estimatedTokens }: FakeMessage) => estimatedTokens },
  {
    title: 'Preview',
    // The text is cut twice: at 100 characters here, so that a long message does not put all its
    // text into the page, and at two lines by the style. A text of exactly 100 characters stays
    // whole, and one of 101 gets its first 100 and the dots.
    draw: (message: FakeMessage) => {
      const text = getMessageText(message)
      return (
        <span className="line-clamp-2 text-tint-tertiary">
          {text.length > LONGEST_PREVIEW ? `${text.slice(0, LONGEST_PREVIEW)}...` : text}
        </span>
      )
    },
  },
]
