/*
 * Leads people from a form through publishing to an address or an error. One step value decides
 * which part is drawn, and beside it stand the choice between a new page and an update, the slug
 * and the visibility. publish hands these to publishPage and turns its outcome into the next step,
 * while explain words the failures. Signing in is watched apart from the steps, so the form
 * appears as soon as an account is there. The pages to choose from are read once, when the dialog
 * opens.
 */
import { useModal } from '@ebay/nice-modal-react'
import { ActionIcon, Anchor, Button, TextInput } from '@mantine/core'
import { IconCheck, IconCopy } from '@tabler/icons-react'
import { useState } from 'react'
import { useStore } from 'zustand'
import { addresses } from '../../../../shared/addresses'
import type { LoftwellPublication } from '../../../../shared/settings/settings'
import { RichText } from '../../../locales/rich-text'
import { MANAGE_PUBLISHED_PAGES } from '../../../locales/texts-with-addresses'
import { type Translate, useTranslate } from '../../../locales/translate'
import { LoftwellEmailRequiredError } from '../../../models/hosted/account'
import { authInfoStore } from '../../../models/hosted/auth-info'
import { getKnownPages, publishPage } from '../../../models/publishing/publications'
import { EMPTY_PAGE, FAILED, LoftwellSlugNotOwnedError, REFUSED } from '../../../models/publishing/publish-to-loftwell'
import { rendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import { settingsNavigation } from '../../../platform/ui-state/settings-navigation'
import { AdaptiveModal } from '../../render/components/adaptive-modal'
import { AdaptiveSelect } from '../../render/components/adaptive-select'
import { AppTooltip } from '../../render/components/app-tooltip'
import { removeDialog } from '../../render/components/dialogs/dialogs'
import { createFreshDialog } from '../../render/components/dialogs/fresh-dialog'
import { SegmentedControl } from '../../render/components/segmented-control'
import { useCopied } from '../../render/components/use-copied'
import type { PublishProperties } from './register-publish-dialog'

/**
 * Each step carries just what its own part draws, so an address cannot linger beside an error.
 * isAgain marks a form reached through "Try Again", where the focus has to be set.
 */
type Step =
  | { name: 'form'; isAgain?: true }
  | { name: 'publishing' | 'email_required' }
  | { name: 'error'; text: string }
  | { name: 'success'; url: string }

/** Puts a page that a model has written where others can open it. */
export const PublishDialog = createFreshDialog(({ html, uniqueId, sessionId }: PublishProperties) => {
  const t = useTranslate()
  const modal = useModal()
  // Follows the store, so signing in or out while the dialog is open changes it at once.
  const isSignedIn = useStore(authInfoStore, ({ getTokens }) => getTokens() !== undefined)
  // Read in the initial state and not at every render: publishing writes to these settings, and
  // the list and choice should not shift under people's hands meanwhile.
  const [{ pages, ownSlug }] = useState(() =>
    getKnownPages(rendererApplication.settings.getSettings(), { uniqueId, sessionId }),
  )
  const [step, setStep] = useState<Step>({ name: 'form' })
  // Starts as an update only when this very page was published before. Other pages of the session
  // are offered, but a new page stays the first choice.
  const [isUpdate, setUpdate] = useState(ownSlug !== undefined)
  // Without a page of its own the first known one is picked, so that switching to an update has
  // something selected. With no pages it is undefined, and the update mode then keeps the button
  // disabled.
  const [slug, setSlug] = useState(ownSlug ?? pages[0]?.slug)
  // The parameter hides the state of the same name on purpose of its callers: they may ask for a
  // slug that is not yet in the state. An unknown slug counts as "unlisted", the narrower of the
  // two.
  const visibilityOf = (slug: string | undefined) => pages.find(page => page.slug === slug)?.visibility ?? 'unlisted'
  const [visibility, setVisibility] = useState(ownSlug ? visibilityOf(ownSlug) : 'unlisted')
  // While this is true the form stays in view but is disabled, and the dialog cannot be closed, so
  // the outcome is not missed.
  const isPublishing = step.name === 'publishing'

  // Settles the promise of the opener and starts the fading; the dialog is removed once the
  // transition has ended.
  const close = () => {
    modal.resolve()
    void modal.hide()
  }
  // The visibility goes with the mode. Choosing to update a public page shows "public", and going
  // back to a new page returns to "unlisted", so that nothing becomes public by a choice made for
  // another page.
  const chooseMode = (update: boolean) => {
    setUpdate(update)
    setVisibility(update ? visibilityOf(slug) : 'unlisted')
  }
  const publish = async () => {
    // Set before the first wait: the button turns to loading and takes no second click, which
    // would otherwise publish twice.
    setStep({ name: 'publishing' })
    try {
      // The slug may still be selected in the mode for new pages, so it is passed on only for an
      // update. Undefined asks for a new page.
      const page = { html, visibility, slug: isUpdate ? slug : undefined }
      const { url } = await publishPage({ uniqueId, sessionId }, page)
      setStep({ name: 'success', url })
    } catch (error) {
      // An account without an email gets a step of its own, without "Try Again", as trying alone
      // would not help.
      if (error instanceof LoftwellEmailRequiredError) return setStep({ name: 'email_required' })
      // Changes the mode before the error is shown. "Try Again" then leads to a form set to a new,
      // unlisted page; otherwise it would send the same refused slug once more.
      if (error instanceof LoftwellSlugNotOwnedError) chooseMode(false)
      // The text is worked out here and kept in the step, so the error itself need not be held.
      setStep({ name: 'error', text: explain(error, t) })
    }
  }

  return (
    <AdaptiveModal
      opened={modal.visible}
      onClose={close}
      onExitTransitionEnd={() => removeDialog(modal)}
      onlyButtonsClose={isPublishing}
      withCloseButton={!isPublishing}
      title={t('Publish to Loftwell')}
    >
      <div className="flex flex-col gap-4">
        {!isSignedIn && <p>{t('Sign in to your Parlane account to publish and manage your pages.')}</p>}
        {isSignedIn && (step.name === 'form' || isPublishing) && (
          <>
            <p>{t('Your HTML page will be published to Loftwell. Choose who can access it.')}</p>
            {pages.length > 0 && (
              <SegmentedControl
                aria-label={t('Publish Webpage')}
                fullWidth
                disabled={isPublishing}
                data={[
                  { value: 'new', label: t('New page') },
                  { value: 'update', label: t('Update page') },
                ]}
                value={isUpdate ? 'update' : 'new'}
                onChange={value => chooseMode(value === 'update')}
              />
            )}
            {isUpdate && (
              <AdaptiveSelect
                label={t('Page to update')}
                description={t('The selected page keeps the same URL and its content will be replaced.')}
                disabled={isPublishing}
                allowDeselect={false}
                data={pages.map(page => ({ value: page.slug, label: page.url || page.slug }))}
                value={slug ?? null}
                onChange={value => {
                  setSlug(value ?? undefined)
                  // Asks with the new value, as the state slug keeps the old one until the next
                  // render and would bring the visibility of the page selected before.
                  setVisibility(visibilityOf(value ?? undefined))
                }}
              />
            )}
            <div className="flex flex-col gap-2">
              <SegmentedControl
                aria-label={t('Public')}
                fullWidth
                disabled={isPublishing}
                data={[
                  { value: 'unlisted', label: t('Link only') },
                  { value: 'public', label: t('Public') },
                ]}
                value={visibility}
                onChange={value => setVisibility(value as LoftwellPublication['visibility'])}
              />
              <p className="text-xs text-tint-tertiary">
                {visibility === 'public'
                  ? t('Anyone can find this page in the Loftwell explore gallery.')
                  : t('Only people with the link can open this page.')}
              </p>
            </div>
            <ManagementHint />
          </>
        )}
        {isSignedIn && step.name === 'email_required' && (
          <p>{t('Publishing requires an email on your Parlane account. Please add one and try again.')}</p>
        )}
        {isSignedIn && step.name === 'error' && (
          <p role="alert" className="text-tint-error wrap-anywhere">
            {step.text}
          </p>
        )}
        {step.name === 'success' && <PublishedAddress url={step.url} />}
      </div>
      <AdaptiveModal.Actions>
        <AdaptiveModal.CloseButton onClick={close} disabled={isPublishing} />
        {!isSignedIn && step.name !== 'success' && (
          // The dialog stays below the settings: whoever comes back publishes at once.
          <Button onClick={() => settingsNavigation.navigateToSettings('/provider/parlane-ai')}>{t('Sign in')}</Button>
        )}
        {isSignedIn && (step.name === 'form' || isPublishing) && (
          <Button
            // The button that was pressed has gone, and the focus with it. At first Enter must not publish anything.
            autoFocus={step.name === 'form' && step.isAgain}
            loading={isPublishing}
            disabled={isUpdate && !slug}
            onClick={() => void publish()}
          >
            {t('Publish')}
          </Button>
        )}
        {isSignedIn && step.name === 'error' && (
          <Button autoFocus onClick={() => setStep({ name: 'form', isAgain: true })}>
            {t('Try Again')}
          </Button>
        )}
      </AdaptiveModal.Actions>
    </AdaptiveModal>
  )
})

/**
 * Shown even to somebody who has signed out meanwhile, as the page is published all the same and
 * its address appears nowhere else here. The field takes the focus and selects its whole text, so
 * it can be copied from the keyboard at once.
 */
function PublishedAddress({ url }: { url: string }) {
  const t = useTranslate()
  // copied drives both the icon and the hint, while the button's accessible name stays "Copy".
  const { copied, copy } = useCopied(url)
  return (
    <>
      <p role="status">{t('Your page is published. You can access it via the link below.')}</p>
      <div className="flex items-center gap-2">
        <TextInput
          readOnly
          autoFocus
          dir="ltr"
          className="min-w-0 flex-1"
          aria-label={t('Link only')}
          value={url}
          onFocus={event => event.currentTarget.select()}
        />
        <AppTooltip label={copied ? t('Copied') : t('Copy')}>
          <ActionIcon size={34} aria-label={t('Copy')} onClick={() => void copy()}>
            {copied ? <IconCheck size={18} className="text-tint-success" /> : <IconCopy size={18} />}
          </ActionIcon>
        </AppTooltip>
        <Button variant="default" onClick={() => platform.openLink(url)}>
          {t('Open')}
        </Button>
      </div>
      <ManagementHint />
    </>
  )
}

function ManagementHint() {
  const { loftwellSite } = addresses
  return (
    <p className="text-xs text-tint-tertiary">
      <RichText
        text={MANAGE_PUBLISHED_PAGES}
        values={{ loftwell_site: new URL(loftwellSite).host }}
        elements={{
          ManageLink: (
            <Anchor component="button" type="button" inherit onClick={() => platform.openLink(loftwellSite)} />
          ),
        }}
      />
    </p>
  )
}

/**
 * Finds the words for a failure, from the most certain sign to the least: first the class of the
 * error, then its known messages, then whatever text it has.
 */
function explain(error: unknown, t: Translate): string {
  if (error instanceof LoftwellSlugNotOwnedError) {
    return t('This page can no longer be updated. Publish it as a new page instead.')
  }
  // Something thrown that is no Error gives an empty text, which matches nothing below and ends as
  // "Publish failed".
  const message = error instanceof Error ? error.message : ''
  if (message === EMPTY_PAGE) return t('HTML content is empty, nothing to publish.')
  if (message === REFUSED) return t('Loftwell authorization failed')
  // Compared by its beginning, as details may follow the fixed part; they are not shown.
  if (message.startsWith(FAILED)) return t('Failed to publish to Loftwell. Please try again later.')
  // Other messages appear as they are, untranslated: a network error with the text "gone" shows
  // "gone".
  return message || t('Publish failed')
}
