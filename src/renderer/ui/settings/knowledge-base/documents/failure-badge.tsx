import { KNOWLEDGE_BASE_PARSED_CONTENT_TOO_LARGE_ERROR } from '../../../../../shared/errors/knowledge-base-errors'
import type { KnowledgeBaseFile } from '../../../../../shared/knowledge-base/requests'
import type { PlainTextKey } from '../../../../locales/text-keys'
import { useTranslate } from '../../../../locales/translate'
import { AppTooltip } from '../../../render/components/app-tooltip'
import { getKnowledgeBaseFileErrorLabel } from './file-error-label'

/** Says in a few words where a file has failed, and why to whoever points at it. */
export function FailureBadge({ file }: { file: KnowledgeBaseFile }) {
  const t = useTranslate()
  const isThirdParty = file.parser_type === 'mineru' || file.parser_type === 'parlane-ai'
  return (
    <AppTooltip label={getKnowledgeBaseFileErrorLabel(file.error, t)} multiline maw={300} withArrow openOnTouch>
      <button
        type="button"
        className={`shrink-0 cursor-default rounded-full px-2 py-0.5 text-xs ${isThirdParty ? 'bg-wash-warning text-tint-warning' : 'bg-background-tertiary text-tint-secondary'}`}
      >
        {t(getLabel(file))}
      </button>
    </AppTooltip>
  )
}

function getLabel({ error, parser_type }: KnowledgeBaseFile): PlainTextKey {
  if (error === KNOWLEDGE_BASE_PARSED_CONTENT_TOO_LARGE_ERROR) return 'Too much text'
  if (error === 'parser_sign_in_required') return 'Sign in needed'
  if (parser_type === 'mineru') return 'MinerU parse failed'
  return parser_type === 'parlane-ai' ? 'ParlaneAI parse failed' : 'Local parse failed'
}
