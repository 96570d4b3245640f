/*
 * Shows one knowledge base: its name with an Edit button, pills for what it works with, its
 * documents and the dialog to edit it. A base on hosted models gets a single pill in place of the
 * parser and the three models. The card's own state is only whether the dialog is open. Name and
 * models come from the base prop, so an edit shows once the parent passes a new one.
 */
import { Button } from '@mantine/core'
import { type ReactNode, useState } from 'react'
import type { KnowledgeBase } from '../../../../shared/knowledge-base/requests'
import { getParserName } from '../../../core/settings/document-parsers'
import { useTranslate } from '../../../locales/translate'
import { KnowledgeBaseDocuments } from './documents/knowledge-base-documents'
import { EditKnowledgeBase } from './edit-knowledge-base'
import { usesHostedModels } from './hosted-models'
import { HostedModelsPill, ModelPill, Pill } from './model-pill'

export function KnowledgeBaseCard({ base }: { base: KnowledgeBase }) {
  const t = useTranslate()
  const [isEditing, setEditing] = useState(false)
  // A section with an accessible name is a region to screen readers, and the browser tests find a
  // card by that role and name.
  return (
    <section className="flex flex-col gap-3 rounded-lg border border-line p-4" aria-label={base.name}>
      <div className="flex items-center justify-between gap-3">
        <h3 dir="auto" className="min-w-0 truncate font-semibold" title={base.name}>
          {base.name}
        </h3>
        <Button variant="subtle" size="compact-sm" className="shrink-0" onClick={() => setEditing(true)}>
          {t('Edit')}
        </Button>
      </div>
      <dl className="flex flex-wrap gap-x-4 gap-y-1.5 text-xs">
        {usesHostedModels(base) ? (
          <Part name={t('Models')}>
            <HostedModelsPill />
          </Part>
        ) : (
          <>
            <Part name={t('Parser')}>
              <Pill>{getParserName(base.documentParser?.type, t)}</Pill>
            </Part>
            <Part name={t('Embedding')}>
              <ModelPill model={base.embeddingModel} />
            </Part>
            <Part name={t('Rerank')}>
              <ModelPill model={base.rerankModel} />
            </Part>
            <Part name={t('Vision')}>
              <ModelPill model={base.visionModel} />
            </Part>
          </>
        )}
      </dl>
      <KnowledgeBaseDocuments knowledgeBase={base} />
      <EditKnowledgeBase base={base} opened={isEditing} onClose={() => setEditing(false)} />
    </section>
  )
}

/**
 * HTML allows a div around a dt and its dd inside a dl. It keeps name and value together when the
 * list wraps, and min-w-0 lets a long value shrink.
 */
const Part = ({ name, children }: { name: string; children: ReactNode }) => (
  <div className="flex min-w-0 max-w-full items-center gap-1.5">
    <dt className="shrink-0 text-tint-tertiary">{name}:</dt>
    <dd className="min-w-0">{children}</dd>
  </div>
)
