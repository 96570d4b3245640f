import { Badge } from '@mantine/core'
import type { Copilot } from '../../../agent/copilots/copilot'
import { useTranslate } from '../../../locales/translate'
import { useLanguage } from '../../../platform/settings/current-settings'

/** People's own copilots can be changed, those that the hosted service publishes can be added to them. */
export type CopilotType = 'local' | 'remote'

interface CopilotFooterProps {
  copilot: Copilot
  type: CopilotType
  className?: string
}

/** What a copilot is good for, and since when there is one. */
export function CopilotFooter({ copilot: { tags = [], createdAt }, type, className = '' }: CopilotFooterProps) {
  const t = useTranslate()
  const language = useLanguage()
  if (tags.length === 0 && !createdAt) return null
  const date = new Date(createdAt ?? 0).toLocaleDateString(language, { year: 'numeric', month: 'long', day: 'numeric' })
  return (
    <span className={`flex flex-wrap items-center gap-x-2 gap-y-1 text-xs font-normal text-tint-tertiary ${className}`}>
      {tags.map(tag => (
        <Badge key={tag} component="span" size="sm" color="parlane-secondary" className="normal-case">
          {t.any(tag)}
        </Badge>
      ))}
      {createdAt && (type === 'remote' ? t('Published on {{date}}', { date }) : t('Created on {{date}}', { date }))}
    </span>
  )
}
