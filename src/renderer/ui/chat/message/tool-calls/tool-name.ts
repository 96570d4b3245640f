import { z } from 'zod'
import { lenient } from '../../../../../shared/lenient'
import { parseParlaneCliInput } from '../../../../agent/tools/cli/command-line'
import { getToolTraits } from '../../../../core/tools/tools'
import type { PlainTextKey } from '../../../../locales/text-keys'
import { type Translate, translate } from '../../../../locales/translate'

/** What people read in place of a tool's name. Tools of other programs keep theirs. */
export function getToolName(toolName: string, args?: unknown, t: Translate = translate): string {
  if (toolName === 'parlane_cli') return getParlaneCliToolName(args, t)
  const { title } = getToolTraits(toolName)
  return title ? t(title) : toolName
}

/** The program's own command line is one tool; its first words say what the model did with it. */
function getParlaneCliToolName(args: unknown, t: Translate): string {
  const [first = '', ...more] = readWords(args)
    .slice(0, 2)
    .map(word => word.toLowerCase())
  return t(commandTitles.get([first, ...more].join(' ')) ?? commandTitles.get(`${first} …`) ?? 'Parlane')
}

/** Models and old chats pass anything. */
const ParlaneCliInputSchema = z.object({ argv: lenient(z.array(z.string())), command: lenient(z.string()) }).catch({})

function readWords(args: unknown): string[] {
  try {
    return parseParlaneCliInput(ParlaneCliInputSchema.parse(args)).argv
  } catch {
    return [] // A quote stays open.
  }
}

/** By the first two words. "…" is anything, or nothing. */
const commandTitles = new Map<string, PlainTextKey>([
  ['version …', 'Parlane Version'],
  ['status …', 'Account Status'],
  ['whoami …', 'Account Status'],
  ['refresh …', 'Refresh Account Status'],
  ['sync …', 'Refresh Account Status'],
  ['account', 'Account Status'],
  ['account refresh', 'Refresh Account Status'],
  ['account status', 'Account Status'],
  ['settings list', 'List Settings'],
  ['settings get', 'Read Setting'],
  ['chats list', 'Conversation List'],
  ['chats search', 'Search All Conversations'],
  ['chats read', 'Read Conversation'],
  ['image models', 'List Image Models'],
  ['image generate', 'Generate images'],
  ['image status', 'Image Generation Status'],
  ['image history', 'Image History'],
])
