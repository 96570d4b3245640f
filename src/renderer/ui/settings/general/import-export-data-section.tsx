import { DataBackup } from './data-backup'
import { DataRestore } from './data-restore'

/** Takes people's data to another place, and brings it back. */
export function ImportExportDataSection() {
  return (
    <>
      <DataBackup />
      <DataRestore />
    </>
  )
}
