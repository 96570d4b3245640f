import { addresses } from '../../../../shared/addresses'
import { useTranslate } from '../../../locales/translate'
import { rendererApplication } from '../../../platform/application'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import { CheckedSetting } from '../rows/checked-setting'
import { SettingRows } from '../rows/setting-rows'
import { testMineru } from './test-mineru'

/** What turns the files of chats into text. Knowledge bases have a parser of their own each. */
export function DocumentParserSettings() {
  const t = useTranslate()
  const isMineru = useSettingsStore(({ extension }) => extension.documentParser?.type === 'mineru')
  return (
    <div className="flex flex-col gap-6">
      <h2 className="text-xl font-semibold">{t('Document Parser')}</h2>
      <SettingRows page="Document Parser" />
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

async function askMineru(): Promise<boolean> {
  const { documentParser } = rendererApplication.settings.getSettings().extension
  return (await testMineru(documentParser?.mineru?.apiToken ?? '')).success
}
