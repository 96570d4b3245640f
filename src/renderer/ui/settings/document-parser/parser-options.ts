import type { DocumentParserConfig } from '../../../../shared/settings/settings'
import type { PlainTextKey } from '../../../locales/text-keys'
import type { Translate } from '../../../locales/translate'

type ParserType = DocumentParserConfig['type']

interface ParserOption {
  value: ParserType
  label: PlainTextKey
  description: PlainTextKey
}

/** What turns documents into text. That of the hosted service is missing as long as nobody can sign in there. */
export const PARSER_OPTIONS: readonly ParserOption[] = [
  {
    value: 'local',
    label: 'Local',
    description:
      'Uses built-in document parsing feature, supports common file types. Free usage, no compute points will be consumed.',
  },
  {
    value: 'mineru',
    label: 'MinerU',
    description: 'Third-party cloud parsing service, supports PDF and most Office files. Requires API token.',
  },
]

export const findParser = (type: string | null | undefined) => PARSER_OPTIONS.find(({ value }) => value === type)

/** Also of one that is not offered. Whatever names none was read on this machine. */
export function getParserName(type: string | undefined, t: Translate): string {
  return type === 'parlane-ai' ? 'ParlaneAI' : t(findParser(type)?.label ?? 'Local')
}
