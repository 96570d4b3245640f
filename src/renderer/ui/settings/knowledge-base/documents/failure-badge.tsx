/*
 * Shows a failed file as a small badge whose text names the step that failed, while the tooltip
 * holds the full reason. If signing in would help, the badge is also a button that opens a dialog
 * with the error and the file's name; otherwise a click does nothing.
 */
import { isStorageQuotaError } from '../../../../../shared/errors/file-preprocess-errors'
import type { KnowledgeBaseFile } from '../../../../../shared/knowledge-base/requests'
import type { PlainTextKey } from '../../../../locales/text-keys'
import { useTranslate } from '../../../../locales/translate'
import { AppTooltip } from '../../../render/components/app-tooltip'
import { openDialog } from '../../../render/components/dialogs/dialogs'
import { getKnowledgeBaseFileErrorLabel } from './file-error-label'
import { hasTooMuchText, needsSignIn, wasRead } from './server-parsing'

/** Says in a few words where a file has failed, and why to whoever points at it. */
export function FailureBadge({ file }: { file: KnowledgeBaseFile }) {
  const t = useTranslate()
  const explain = () => void openDialog('file-parse-error', { errorCode: file.error ?? '', fileName: file.filename })
  // Failures of these two parsers get the warning colour, others a neutral one.
  const isThirdParty = file.parser_type === 'mineru' || file.parser_type === 'parlane-ai'
  return (
    <AppTooltip label={getKnowledgeBaseFileErrorLabel(file.error, t)} multiline maw={300} withArrow openOnTouch>
      <button
        type="button"
        aria-haspopup={needsSignIn(file) ? 'dialog' : undefined}
        onClick={needsSignIn(file) ? explain : undefined}
        className={`cursor-default rounded-xl px-2 py-0.5 text-xs ${isThirdParty ? 'bg-wash-warning text-tint-warning' : 'bg-background-tertiary text-tint-secondary'}`}
      >
        {t(getLabel(file))}
      </button>
    </AppTooltip>
  )
}

/**
 * The order decides. Known errors come before wasRead, so a file with 12 chunks and a storage
 * error says 'Storage is full'. With another error it says 'Indexing failed', whichever parser
 * read it.
 */
function getLabel(file: KnowledgeBaseFile): PlainTextKey {
  const { parser_type } = file
  if (hasTooMuchText(file)) return 'Too much text'
  if (needsSignIn(file)) return 'Sign in needed'
  if (isStorageQuotaError(file.error)) return 'Storage is full'
  if (wasRead(file)) return 'Indexing failed'
  if (parser_type === 'mineru') return 'MinerU parse failed'
  return parser_type === 'parlane-ai' ? 'ParlaneAI parse failed' : 'Local parse failed'
}
