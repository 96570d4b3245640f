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

const MODES = [
  { value: 'count', label: 'By Message Count' },
  { value: 'tokens', label: 'By Target Tokens' },
]
const LENGTHS = Object.entries(MESSAGE_LENGTH_PRESETS).map(([value, { label }]) => ({ value, label }))

const MESSAGE_COUNT = { min: 1, max: 1000, initial: 10 }
const TOKEN_COUNT = { min: 100, max: 1_000_000, initial: 4000 }

/** Makes long chats without asking a model. */
export function ContextGeneratorPage() {
  const [mode, setMode] = useState('count')
  const [messageCount, setMessageCount] = useState<number | string>(MESSAGE_COUNT.initial)
  const [targetTokens, setTargetTokens] = useState<number | string>(TOKEN_COUNT.initial)
  const [length, setLength] = useState<MessageLength>('medium')
  const [includesSystemPrompt, setIncludesSystemPrompt] = useState(true)
  const [messages, setMessages] = useState<readonly FakeMessage[]>([])
  const isEmpty = messages.length === 0

  const generate = () =>
    setMessages(
      mode === 'count'
        ? generateConversation(readNumber(messageCount, MESSAGE_COUNT), length, includesSystemPrompt)
        : generateToTargetTokens(readNumber(targetTokens, TOKEN_COUNT), length, includesSystemPrompt),
    )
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
            data={MODES}
            value={mode}
            onChange={value => setMode(value ?? 'count')}
          />
          {mode === 'count' ? (
            <NumberInput
              label="Number of Messages"
              allowDecimal={false}
              min={MESSAGE_COUNT.min}
              max={MESSAGE_COUNT.max}
              value={messageCount}
              onChange={setMessageCount}
            />
          ) : (
            <NumberInput
              label="Target Token Count"
              allowDecimal={false}
              step={1000}
              min={TOKEN_COUNT.min}
              max={TOKEN_COUNT.max}
              value={targetTokens}
              onChange={setTargetTokens}
            />
          )}
          <AdaptiveSelect
            label="Message Length"
            data={LENGTHS}
            value={length}
            onChange={value => setLength(isMessageLength(value) ? value : 'medium')}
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

const isMessageLength = (value: string | null): value is MessageLength =>
  value !== null && Object.hasOwn(MESSAGE_LENGTH_PRESETS, value)

/** An emptied field stands for what it began with. */
const readNumber = (value: number | string, { min, max, initial }: typeof MESSAGE_COUNT) =>
  typeof value === 'number' ? clamp(value, min, max) : initial
