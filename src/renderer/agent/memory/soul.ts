// Who the agent is: one text that people write, and that the agent may edit when they ask it to.
import { z } from 'zod'
import { cutText } from '../../../shared/cut-text'
import { lenient } from '../../../shared/lenient'
import { SOUL_MAX_CHARS } from '../../../shared/settings/session-settings'
import { extractSoulContent } from '../../core/agent-texts/identity'
import { translate } from '../../locales/translate'
import { storage } from '../../platform/storage'
import { withSoulLock } from './mutation-lock'

const SOUL_KEY = 'agent-soul'
/** More than a prompt takes, so that a text that is too long can still be shortened. */
export const MAX_STORED_SOUL_CHARS = 2 * SOUL_MAX_CHARS

const SoulSchema = z
  .object({
    content: z.string().catch(''),
    updatedAt: z.number().catch(0),
    /** A model that had read texts of others has written it, and nobody was asked. */
    isUnread: lenient(z.boolean()),
  })
  .catch({ content: '', updatedAt: 0 })
export type Soul = z.infer<typeof SoulSchema>

/** An agent reads only the beginning of it. */
export const isLongerThanPrompt = (soul: string) => extractSoulContent(soul).length > SOUL_MAX_CHARS

/** Begins with a template, which adds nothing to a prompt before somebody writes into it. */
export async function readSoul(): Promise<Soul> {
  return SoulSchema.parse(
    await storage.getItem<unknown>(SOUL_KEY, { content: buildSoulTemplate(), updatedAt: Date.now() }),
  )
}

export const writeSoul = (content: string, isUnread?: boolean): Promise<Soul> =>
  withSoulLock(() => store(content, isUnread))

/** The edit gives the new text, or anything else to leave the old one as it is. */
export function updateSoul<Refusal>(
  edit: (content: string) => string | Refusal,
  isUnread?: boolean,
): Promise<{ record: Soul } | Exclude<Refusal, string>> {
  return withSoulLock(async () => {
    const edited = edit((await readSoul()).content)
    return typeof edited === 'string' ? { record: await store(edited, isUnread) } : (edited as Exclude<Refusal, string>)
  })
}

async function store(content: string, isUnread?: boolean): Promise<Soul> {
  const text = cutText(content, MAX_STORED_SOUL_CHARS)
  const soul: Soul = { content: text, updatedAt: Date.now(), ...(isUnread && { isUnread }) }
  await storage.setItemNow(SOUL_KEY, soul)
  return soul
}

export function buildSoulTemplate(): string {
  const sections = [
    [
      translate('Personality & Tone'),
      translate('e.g. Concise and direct. Has opinions. Skips filler like "Great question!"'),
    ],
    [
      translate('Principles'),
      translate('e.g. Be resourceful before asking. Verify before claiming something is done.'),
    ],
    [translate('Boundaries'), translate('e.g. Ask before any external or public action. Private things stay private.')],
  ]
  return `# Soul

> ${translate('This file defines who your Parlane agent is. It is loaded when an agent session starts.')}
> ${translate('Keep it short and sharp — operating rules belong in your workspace AGENTS.md, not here.')}

${sections.map(([title, example]) => `## ${title}\n\n<!-- ${example} -->\n`).join('\n')}`
}
