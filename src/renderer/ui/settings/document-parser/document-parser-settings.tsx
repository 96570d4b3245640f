import { addresses } from '../../../../shared/addresses'
import { CHAT_PARSER_OPTIONS } from '../../../core/settings/document-parsers'
import { useTranslate } from '../../../locales/translate'
import { rendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import { getDocumentParser, useSettingsStore } from '../../../platform/settings/current-settings'
import { ChoiceSelect } from '../controls/choice-select'
import { CheckedSetting } from '../rows/checked-setting'
import { SettingRows } from '../rows/setting-rows'
import { testMineru } from './test-mineru'

/** What turns the files of chats into text. Knowledge bases have a parser of their own each. */
export function DocumentParserSettings() {
  const t = useTranslate()
  const isMineru =
    useSettingsStore(({ extension }) => extension.documentParser?.type === 'mineru') && platform.isDesktopLike
  return (
    <div className="flex flex-col gap-6">
      <h2 className="text-xl font-semibold">{t('Document Parser')}</h2>
      {platform.isDesktopLike ? <SettingRows page="Document Parser" /> : <OnlyParser />}
      {isMineru && (
        <CheckedSetting
          setting="extension.documentParser.mineru.apiToken"
          ask={askMineru}
          keyPage={{ address: addresses.mineruTokenPage, label: t('Get API Token') }}
        />
      )}
    </div>
  )
}

/** In a plain browser there is no choice. */
function OnlyParser() {
  const t = useTranslate()
  const options = CHAT_PARSER_OPTIONS.filter(({ value }) => value === getDocumentParser().type)
  return (
    <ChoiceSelect
      label={t('Parser Type')}
      className="max-w-xs"
      options={options}
      chosen={options[0]}
      onChoose={() => {}}
    />
  )
}

async function askMineru(): Promise<boolean> {
  const { documentParser } = rendererApplication.settings.getSettings().extension
  return (await testMineru(documentParser?.mineru?.apiToken ?? '')).success
}
