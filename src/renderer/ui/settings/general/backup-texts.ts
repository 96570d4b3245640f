/*
 * Turns the records of a backup run into text for people: its progress, the title of its result,
 * its warnings and its failure. Phases and warning codes are looked up in fixed tables of English
 * texts, which then go through the translator. The functions hold no state, so a caller may use
 * them in any order.
 */
import { type Translate, translate } from '../../../locales/translate'
import type { ExportedBackup } from '../../../platform/backup/export-backup'
import type { ImportWarning } from '../../../platform/backup/import-backup-archive'
import type { BackupProgress } from '../../../platform/backup/progress'
import { explainStorageError } from '../../../platform/databases/storage-errors'

/**
 * `satisfies` ties the table to the phases of `BackupProgress`: a phase without a text here fails
 * the type check instead of showing "undefined".
 */
const PHASES = {
  preparing: 'Preparing backup',
  sessions: 'Exporting conversations',
  resources: 'Exporting attachments',
  packing: 'Creating backup archive',
  reading: 'Reading backup',
  validating: 'Validating backup',
  restoring: 'Restoring data',
} as const satisfies Record<BackupProgress['phase'], string>

export function describeProgress(t: Translate, { phase, current, total, label }: BackupProgress): string {
  // The phase is translated first and then set into the pattern, as in "Exporting conversations: 3
  // / 12".
  const text = t('{{phase}}: {{current}} / {{total}}', { phase: t(PHASES[phase]), current, total })
  return label ? `${text} · ${label}` : text
}

/**
 * Keyed by warning code and checked for completeness like `PHASES`.
 */
const WARNINGS = {
  'session-read-failed': 'Conversation data could not be read and was not included.',
  'resource-read-failed': 'Managed attachment or image data could not be read and was not included.',
  'external-resource-skipped': 'The original external file is not managed by Parlane and was not included.',
  'rag-rebuild-failed': 'The attachment search index could not be restored.',
  'new-address': 'What you write may be sent there from now on.',
  'server-switched-off': 'This MCP server is off for now. Turn it on in the settings if you trust it.',
} as const satisfies Record<ImportWarning['code'], string>

/**
 * Gives the English text untranslated, since it takes no translator.
 */
export function getResultTitle({ manifest, boundedMemory, pendingDownload }: ExportedBackup) {
  // Comes before the check for warnings, so a backup that still waits for its download is not yet
  // called exported, whatever its manifest says.
  if (pendingDownload) return 'Backup ready to download'
  // `boundedMemory` being false is enough for the title with warnings, even where the manifest
  // lists none.
  return manifest.warnings.length > 0 || !boundedMemory
    ? 'Backup exported with warnings'
    : 'Backup exported successfully'
}

/**
 * Of five warnings, the last two get no line.
 */
const SHOWN_WARNINGS = 3

/** A line for each of the first few. */
export function describeWarnings(t: Translate, warnings: readonly ImportWarning[]): string[] {
  return warnings
    .slice(0, SHOWN_WARNINGS)
    .map(({ code, itemId }) =>
      itemId ? t('{{label}}: {{value}}', { label: itemId, value: t(WARNINGS[code]) }) : t(WARNINGS[code]),
    )
}

/** Undefined where the failure says nothing of itself. */
export function describeFailure(error: unknown): string | undefined {
  const explained = explainStorageError(error)
  return explained instanceof Error ? translate.any(explained.message) : undefined
}
