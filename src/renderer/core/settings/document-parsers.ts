import type { DocumentParserConfig } from '../../../shared/settings/settings'
import type { PlainTextKey } from '../../locales/text-keys'
import type { Translate } from '../../locales/translate'

export interface ParserOption {
  value: DocumentParserConfig['type']
  label: PlainTextKey
  description: PlainTextKey
}

const LOCAL_FIRST: PlainTextKey =
  'Tries local parsing first without consuming compute points. If local parsing fails, ParlaneAI cloud parsing will be used and compute points will be consumed.'

/** What turns the documents of a knowledge base into text. */
export const PARSER_OPTIONS: readonly ParserOption[] = [
  {
    value: 'local',
    label: 'Local',
    description:
      'Uses built-in document parsing feature, supports common file types. Free usage, no compute points will be consumed.',
  },
  {
    value: 'parlane-ai',
    label: 'ParlaneAI',
    description:
      'Cloud-based document parsing service, supports PDF, Office files, EPUB and many other file types. Consumes compute points.',
  },
  {
    value: 'mineru',
    label: 'MinerU',
    description: 'Third-party cloud parsing service, supports PDF and most Office files. Requires API token.',
  },
]

/** The same for files in a chat: there the hosted service only reads what this machine can't. */
export const CHAT_PARSER_OPTIONS = PARSER_OPTIONS.map(option =>
  option.value === 'parlane-ai' ? { ...option, description: LOCAL_FIRST } : option,
)

/** Whatever names none was read on this machine. */
export const getParserName = (type: string | undefined, t: Translate): string =>
  t(PARSER_OPTIONS.find(({ value }) => value === type)?.label ?? 'Local')
