import { addresses } from '../../../../shared/addresses'
import type { DocumentParserConfig } from '../../../../shared/settings/settings'
import { CHAT_PARSER_OPTIONS } from '../../../core/settings/document-parsers'
import { useTranslate } from '../../../locales/translate'
import { rendererApplication } from '../../../platform/application'
import { getPlatformDefaultDocumentParser, useSettingsStore } from '../../../platform/settings/current-settings'
import { CheckedField } from '../controls/checked-field'
import { ParserSelect } from './parser-select'
import { testMineru } from './test-mineru'

/** What turns the files of chats into text. Knowledge bases have a parser of their own each. */
export function DocumentParserSettings() {
  const t = useTranslate()
  const stored = useSettingsStore(({ extension }) => extension.documentParser)
  const isOffered = CHAT_PARSER_OPTIONS.some(({ value }) => value === stored?.type)
  const shown = stored && isOffered ? stored.type : getPlatformDefaultDocumentParser().type
  const token = stored?.mineru?.apiToken ?? ''
  return (
    <div className="flex flex-col gap-6">
      <h2 className="text-xl font-semibold">{t('Document Parser')}</h2>
      <ParserSelect
        options={CHAT_PARSER_OPTIONS}
        label={t('Parser Type')}
        className="max-w-xs"
        value={shown}
        onChange={type => changeParser({ type })}
      />
      {shown === 'mineru' && (
        <CheckedField
          label={t('MinerU API Token')}
          value={token}
          onChange={apiToken => changeParser({ type: 'mineru', mineru: { apiToken } })}
          ask={async () => (await testMineru(token)).success}
          keyPage={{ address: addresses.mineruTokenPage, label: t('Get API Token') }}
        />
      )}
    </div>
  )
}

/** The token stays when people choose another parser. */
function changeParser(change: DocumentParserConfig): void {
  rendererApplication.settings.updateSettings(({ extension }) => ({
    extension: { ...extension, documentParser: { ...extension.documentParser, ...change } },
  }))
}
