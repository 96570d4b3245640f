import { useTranslate } from '../../../locales/translate'
import { SettingRows } from '../rows/setting-rows'

/** The models that the program takes where nobody has chosen one for the task at hand. */
export function DefaultModelsPage() {
  const t = useTranslate()
  return (
    <div className="flex flex-col gap-6">
      <h2 className="text-xl font-semibold">{t('Default Models')}</h2>
      <SettingRows page="Default Models" />
    </div>
  )
}
