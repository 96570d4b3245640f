/*
 * Shows the details of one copilot in a dialog and offers two actions on it. The type decides the
 * first one: a published copilot can be added to people's own, any other can be edited. The second
 * begins a chat by navigating to the home page with the copilot in the address. The parent holds
 * the open state, so each action closes the dialog through onClose.
 */
import { Button } from '@mantine/core'
import { useNavigate } from '@tanstack/react-router'
import type { Copilot } from '../../../agent/copilots/copilot'
import { useTranslate } from '../../../locales/translate'
import { recordCopilotUsage } from '../../../models/hosted/copilots'
import { focusMessageInput } from '../../../platform/ui-state/message-input'
import { CopilotFace } from '../../chat/home/copilot-face'
import { toRouteSearch } from '../../chat/home/route-copilot'
import { AdaptiveModal } from '../../render/components/adaptive-modal'
import { addPublishedCopilot, editCopilot } from './copilot-actions'
import { CopilotFooter, type CopilotType } from './copilot-footer'
import { CopilotScreenshots } from './copilot-screenshots'

interface CopilotDetailModalProps {
  opened: boolean
  onClose: () => void
  /**
   * Also decides whether the footer calls the date one of publishing or of creation.
   */
  type: CopilotType
  copilot: Copilot
}

/** All that there is to read of a copilot, and the way into a chat with it. */
export function CopilotDetailModal({ opened, onClose, type, copilot }: CopilotDetailModalProps) {
  const t = useTranslate()
  const navigate = useNavigate()
  // Screenshots are optional: the empty default makes the length check below work and leaves the
  // section out.
  const { id, name, description, prompt, screenshots = [] } = copilot
  const edit = () => {
    // Closed first, so that the settings dialog does not open on top of this one.
    onClose()
    void editCopilot(copilot)
  }
  const add = async () => {
    // The dialog stays until the write has ended. A failed write closes it as well, because
    // addPublishedCopilot catches the error and reports it itself instead of rejecting.
    await addPublishedCopilot(copilot)
    onClose()
  }
  const use = async () => {
    onClose()
    // Not awaited: the way into the chat does not depend on how fast the service answers.
    void recordCopilotUsage({ id, action: 'use_copilot' })
    await navigate({ to: '/', search: toRouteSearch(copilot) })
    // Comes after the awaited navigation, since the input that should get the focus belongs to the
    // page that opens.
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
            <CopilotFooter copilot={copilot} type={type} />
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
        {screenshots.length > 0 && (
          <section className="flex flex-col gap-1">
            <h3 className="font-semibold">{t('Screenshots')}</h3>
            <CopilotScreenshots name={name} screenshots={screenshots} />
          </section>
        )}
      </div>
      <AdaptiveModal.Actions>
        {type === 'remote' ? (
          <Button variant="default" onClick={() => void add()}>
            {t('Add to My Copilots')}
          </Button>
        ) : (
          <Button variant="default" onClick={edit}>
            {t('Edit')}
          </Button>
        )}
        <Button onClick={() => void use()}>{t('Use this Copilot')}</Button>
      </AdaptiveModal.Actions>
    </AdaptiveModal>
  )
}
