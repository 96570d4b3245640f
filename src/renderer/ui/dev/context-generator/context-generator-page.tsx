/*
 * Lets a developer choose how much placeholder conversation to make and shows the result. The mode
 * picks an entry of one table, and that entry supplies the limits of the number field, its
 * starting value and the generator to run. The messages are held in this component's state and
 * passed down to the list, which can store them as a chat. Changing a setting leaves them as they
 * are until one of the generate buttons is pressed.
 */
import { Button, NumberInput, Switch } from '@mantine/core'
import { IconPlayerPlay, IconRefresh, IconTrash } from '@tabler/icons-react'
import { clamp } from 'es-toolkit'
import { useState } from 'react'
import { AdaptiveSelect } from '../../render/components/adaptive-select'
import { DevHeading } from '../dev-heading'
import { Mark } from '../mark'
import {
  type FakeMessage,
  generateConversation,
  generateToTargetTokens,
  MESSAGE_LENGTH_PRESETS,
  type MessageLength,
} from './generate-conversation'
import { GeneratedMessages } from './generated-messages'

/** How much is made, and in what that is counted. */
const MODES = {
  count: {
    label: 'By Message Count',
    field: { label: 'Number of Messages', min: 1, max: 1000, step: 1 },
    initial: 10,
    generate: generateConversation,
  },
  tokens: {
    label: 'By Target Tokens',
    field: { label: 'Target Token Count', min: 100, max: 1_000_000, step: 1000 },
    initial: 4000,
    generate: generateToTargetTokens,
  },
} as const
/**
 * Taken from the table, so an added mode is at once part of the type, and the compiler then asks
 * for its amount in the state below.
 */
type Mode = keyof typeof MODES

/**
 * Works for both tables, since it needs only a label in each entry; the key becomes the option's
 * value.
 */
const toOptions = (table: Readonly<Record<string, { label: string }>>) =>
  Object.entries(table).map(([value, { label }]) => ({ value, label }))

/** Makes long chats without asking a model. */
export function ContextGeneratorPage() {
  const [mode, setMode] = useState<Mode>('count')
  // Each mode keeps its own amount, so switching to tokens and back does not lose the count. A
  // string is allowed because NumberInput reports an emptied field as ''.
  const [amounts, setAmounts] = useState<Record<Mode, number | string>>({
    count: MODES.count.initial,
    tokens: MODES.tokens.initial,
  })
  const [length, setLength] = useState<MessageLength>('medium')
  const [includesSystemPrompt, setIncludesSystemPrompt] = useState(true)
  const [messages, setMessages] = useState<readonly FakeMessage[]>([])
  const isEmpty = messages.length === 0

  // The generators take the same three arguments, so the one chosen here can be called without
  // asking for the mode again.
  const { field, initial, generate: make } = MODES[mode]
  const amount = amounts[mode]

  // The field's limits are applied here once more, since a typed value can lie outside them for a
  // while. By count, 5000 becomes 1000 and 0 becomes 1; by tokens, 50 becomes 100. An emptied
  // field gives 10 or 4000.
  const generate = () => {
    // An emptied field stands for what it began with.
    const wanted = typeof amount === 'number' ? clamp(amount, field.min, field.max) : initial
    // Replaces the earlier messages as a whole. Generate and Regenerate both come here, and as the
    // text is random, the same settings give other messages each time.
    setMessages(make(wanted, length, includesSystemPrompt))
  }
  // The number field has the mode as its key, so a change of mode mounts a new field and nothing
  // typed for the old limits lingers in it. The selects pass on plain strings or null, which are
  // checked against their table before they become state.
  return (
    <>
      <DevHeading
        title="Context Generator"
        badge={<Mark>Dev Tool</Mark>}
        description="Generate fake conversation context for testing context management, compaction, and token estimation."
      />
      <section className="flex flex-col gap-4 rounded-md border border-line p-4">
        <h2 className="text-base font-semibold">Generation Settings</h2>
        <div className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,13rem),1fr))] items-end gap-4">
          <AdaptiveSelect
            label="Generation Mode"
            data={toOptions(MODES)}
            value={mode}
            onChange={value => setMode(isKeyOf(MODES, value) ? value : 'count')}
          />
          <NumberInput
            {...field}
            key={mode}
            allowDecimal={false}
            value={amount}
            onChange={value => setAmounts({ ...amounts, [mode]: value })}
          />
          <AdaptiveSelect
            label="Message Length"
            data={toOptions(MESSAGE_LENGTH_PRESETS)}
            value={length}
            onChange={value => setLength(isKeyOf(MESSAGE_LENGTH_PRESETS, value) ? value : 'medium')}
          />
          <Switch
            className="py-2"
            label="Include System Prompt"
            checked={includesSystemPrompt}
            onChange={event => setIncludesSystemPrompt(event.currentTarget.checked)}
          />
        </div>
        <div className="flex flex-wrap gap-2">
          <Button leftSection={<IconPlayerPlay size={16} />} onClick={generate}>
            Generate
          </Button>
          <Button variant="light" leftSection={<IconRefresh size={16} />} disabled={isEmpty} onClick={generate}>
            Regenerate
          </Button>
          <Button
            variant="subtle"
            color="parlane-error"
            leftSection={<IconTrash size={16} />}
            disabled={isEmpty}
            onClick={() => setMessages([])}
          >
            Clear
          </Button>
        </div>
      </section>
      <GeneratedMessages messages={messages} />
      <section className="flex flex-col gap-1 rounded-md bg-wash-brand p-4">
        <h2 className="font-semibold">ℹ️ Usage Notes</h2>
        <p>• Token counts are estimated using the cl100k_base tokenizer (GPT-4/ChatGPT compatible)</p>
        <p>• Messages alternate between user and assistant roles to simulate realistic conversations</p>
        <p>• Click "Save as Session" to create a new chat session with the generated messages</p>
        <p>• This tool helps test context management features like compaction thresholds and token limits</p>
      </section>
    </>
  )
}

/**
 * Narrows a select's value to a key of the table. Own keys only: "toString" would pass a check
 * with "in", but not this one. Null, from a cleared select, fails too, and the callers then fall
 * back to 'count' or 'medium'.
 */
const isKeyOf = <Table extends object>(table: Table, key: string | null): key is keyof Table & string =>
  key !== null && Object.hasOwn(table, key)
