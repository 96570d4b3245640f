import { Button } from '@mantine/core'
import { useNavigate } from '@tanstack/react-router'
import type { Copilot } from '../../../agent/copilots/copilot'
import { useTranslate } from '../../../locales/translate'
import { focusMessageInput } from '../../../platform/ui-state/message-input'
import { CopilotFace } from '../../chat/home/copilot-face'
import { AdaptiveModal } from '../../render/components/adaptive-modal'
import { editCopilot } from './copilot-actions'
import { useCreationDate } from './use-creation-date'

interface CopilotDetailModalProps {
  opened: boolean
  onClose: () => void
  copilot: Copilot
}

/** All that there is to read of a copilot, and the way into a chat with it. */
export function CopilotDetailModal({ opened, onClose, copilot }: CopilotDetailModalProps) {
  const t = useTranslate()
  const navigate = useNavigate()
  const created = useCreationDate(copilot)
  const { id, name, description, prompt } = copilot
  const edit = () => {
    onClose()
    void editCopilot(copilot)
  }
  const use = async () => {
    onClose()
    await navigate({ to: '/', search: { copilotId: id } })
    focusMessageInput()
  }
  return (
    <AdaptiveModal
      opened={opened}
      onClose={onClose}
      size="lg"
      title={
        <span className="flex items-center gap-3">
          <CopilotFace {...copilot} className="size-12 text-lg" />
          <span className="min-w-0">
            <span dir="auto" className="block w-fit max-w-full truncate">
              {name}
            </span>
            {created && <span className="block text-xs font-normal text-tint-tertiary">{created}</span>}
          </span>
        </span>
      }
    >
      <div className="flex flex-col gap-4">
        {description && (
          <section className="flex flex-col gap-1">
            <h3 className="font-semibold">{t('Description')}</h3>
            <p dir="auto" className="w-fit whitespace-pre-wrap wrap-anywhere text-tint-secondary">
              {description}
            </p>
          </section>
        )}
        {prompt && (
          <section aria-label={t('Prompt Content')} className="flex flex-col gap-1">
            <h3 className="font-semibold">{t('Prompt Content')}</h3>
            <p
              dir="auto"
              // biome-ignore lint/a11y/noNoninteractiveTabindex: long texts are scrolled with the keyboard, too
              tabIndex={0}
              className="max-h-[40dvh] overflow-y-auto rounded-md border border-line bg-background-secondary px-3 py-2 whitespace-pre-wrap wrap-anywhere select-text"
            >
              {prompt}
            </p>
          </section>
        )}
      </div>
      <AdaptiveModal.Actions>
        <Button variant="default" onClick={edit}>
          {t('Edit')}
        </Button>
        <Button onClick={() => void use()}>{t('Use this Copilot')}</Button>
      </AdaptiveModal.Actions>
    </AdaptiveModal>
  )
}
