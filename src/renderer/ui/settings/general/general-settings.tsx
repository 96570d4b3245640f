import { Divider } from '@mantine/core'
import { useTranslate } from '../../../locales/translate'
import { SettingRow, SettingRows } from '../rows/setting-rows'
import { ColorPresets } from './colors/color-presets'
import { DataRecoverySection } from './data-recovery-section'
import { ExportLogsSection } from './export-logs-section'
import { ImportExportDataSection } from './import-export-data-section'

/** How the program looks and starts, how it reaches the network, and what becomes of its data. */
export function GeneralSettings() {
  const t = useTranslate()
  return (
    // Where a section has nothing to offer, one line stands between its neighbours.
    <div className="flex flex-col gap-6 [&>[role=separator]+[role=separator]]:hidden [&>[role=separator]:last-child]:hidden">
      <h2 className="text-xl font-semibold">{t('General Settings')}</h2>
      <SettingRows page="General Settings" section="Display Settings" below={{ theme: <ColorPresets /> }} />
      <Divider />
      <SettingRow setting="proxy" />
      <Divider />
      <DataRecoverySection />
      <Divider />
      <ImportExportDataSection />
      <Divider />
      <ExportLogsSection />
      <Divider />
      <SettingRows page="General Settings" section="Error Reporting" />
      <Divider />
      <SettingRow setting="autoLaunch" />
      <SettingRow setting="autoUpdate" />
      <SettingRow setting="betaUpdate" />
    </div>
  )
}
