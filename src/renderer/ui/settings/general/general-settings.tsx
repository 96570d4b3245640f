import { useTranslate } from '../../../locales/translate'
import { SettingRows } from '../rows/setting-rows'
import { DataRecoverySection } from './data-recovery-section'
import { ExportLogsSection } from './export-logs-section'
import { ImportExportDataSection } from './import-export-data-section'

export function GeneralSettings() {
  const t = useTranslate()
  return (
    <div className="flex flex-col gap-6">
      <h2 className="text-xl font-semibold">{t('General Settings')}</h2>
      <SettingRows page="General Settings" section="Display Settings" />
      <DataRecoverySection />
      <ImportExportDataSection />
      <ExportLogsSection />
    </div>
  )
}
