/*
 * Greets people and tells whoever opened the dialog how they left it. Each way out runs through
 * `answer`, which settles the opener's promise and then hides the modal. The dialog is taken away
 * only when its exit transition has ended.
 */
import { useModal } from '@ebay/nice-modal-react'
import { Button } from '@mantine/core'
import { IconCheck } from '@tabler/icons-react'
import icon from '../../../../../assets/icon.svg'
import { useTranslate } from '../../../locales/translate'
import { settingsNavigation } from '../../../platform/ui-state/settings-navigation'
import { AdaptiveModal } from '../../render/components/adaptive-modal'
import { removeDialog } from '../../render/components/dialogs/dialogs'
import { createFreshDialog } from '../../render/components/dialogs/fresh-dialog'

/** Says what the program is good for, and leads to the one thing that has to be set up. */
export const Welcome = createFreshDialog(() => {
  const t = useTranslate()
  const modal = useModal()
  // The opener gets its answer at once and doesn't wait for the transition. Called without an
  // argument, as by closing and by 'Setup later', it answers undefined.
  const answer = (given?: 'setup') => {
    modal.resolve(given)
    void modal.hide()
  }
  const setUp = () => {
    settingsNavigation.navigateToSettings('/provider/parlane-ai')
    answer('setup')
  }
  // Each text is also the key of its list item, so no two may read the same in any language.
  const reasons = [
    t('Supports a variety of advanced AI models'),
    t('All data is stored locally, ensuring privacy and rapid access'),
    t('Ideal for both work and educational scenarios'),
  ]
  // The modal has no visible title of its own, so `label` gives it the name that screen readers
  // announce. `data-autofocus` puts the first focus on the provider button.
  return (
    <AdaptiveModal
      opened={modal.visible}
      onClose={() => answer()}
      onExitTransitionEnd={() => removeDialog(modal)}
      withCloseButton={false}
      label="Parlane"
    >
      <div className="flex flex-col gap-5 pt-2">
        <header className="flex flex-col items-center gap-1 text-center">
          <img src={icon} alt="" width={86} height={86} draggable={false} />
          <h2 className="text-xl font-semibold">Parlane</h2>
          <p className="text-tint-secondary">{t('An easy-to-use AI client app')}</p>
        </header>
        <ul className="mx-auto flex flex-col gap-2">
          {reasons.map(reason => (
            <li key={reason} className="flex gap-2">
              <IconCheck size={18} className="shrink-0 text-tint-brand" aria-hidden />
              {reason}
            </li>
          ))}
        </ul>
        <section className="flex flex-col gap-3 rounded-lg border border-line p-4 text-center">
          <p>{t('Select and configure an AI model provider')}</p>
          <Button size="md" fullWidth onClick={setUp} data-autofocus>
            {t('Setup Provider')}
          </Button>
        </section>
        <Button variant="subtle" className="self-center" onClick={() => answer()}>
          {t('Setup later')}
        </Button>
      </div>
    </AdaptiveModal>
  )
})
