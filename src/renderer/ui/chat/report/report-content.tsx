/*
 * Registers a dialog that sends a report on a piece of content to the hosted service. The state
 * moves from writing to sending, and then either to failed, from where it can be submitted again,
 * or to a thank-you and the end of the dialog. Each attempt has its own abort controller, kept in
 * a ref so that closing can cancel a request under way.
 */
import { useModal } from '@ebay/nice-modal-react'
import { Button, TextInput } from '@mantine/core'
import { useRef, useState } from 'react'
import type { PlainTextKey } from '../../../locales/text-keys'
import { useTranslate } from '../../../locales/translate'
import { reportContent } from '../../../models/hosted/report-content'
import { getLogger } from '../../../platform/logging/logger'
import { toastActions } from '../../../platform/ui-state/toasts'
import { AdaptiveSelect } from '../../render/components/adaptive-select'
import { registerDialog } from '../../render/components/dialogs/dialogs'
import { EditDialog } from '../../render/components/dialogs/edit-dialog'
import { createFreshDialog } from '../../render/components/dialogs/fresh-dialog'
import { GrowingTextarea } from '../../render/components/growing-textarea'
import { useIsSmallScreen } from '../../render/theme/screen-size'

interface ReportContentProperties {
  /** What is reported: its text, or the id of what has none. */
  contentId: string
}

/**
 * Merged into the shared list of dialogs, so that opening this one by name is checked for its
 * properties. Its answer is always undefined: callers learn nothing about whether a report was
 * sent.
 */
declare module '../../render/components/dialogs/dialogs' {
  interface Dialogs {
    'report-content': { properties: ReportContentProperties; answer: undefined }
  }
}

/** The service knows them by their English names. */
const TYPES = [
  'Harmful or offensive content',
  'Misleading information',
  'Spam or advertising',
  'Violence or dangerous content',
  'Child-inappropriate content',
  'Sexual content',
  'Hate speech or harassment',
  'Other concerns',
] as const satisfies PlainTextKey[]

const log = getLogger('reports')

/** Tells the hosted service that something a model has made is harmful or out of place. */
const ReportContent = createFreshDialog(({ contentId }: ReportContentProperties) => {
  const t = useTranslate()
  const modal = useModal()
  const isSmall = useIsSmallScreen()
  // Starts with the first type, and the select can't be cleared, so a report always carries one.
  const [type, setType] = useState<string>(TYPES[0])
  const [details, setDetails] = useState('')
  const [state, setState] = useState<'writing' | 'sending' | 'failed'>('writing')
  const sending = useRef<AbortController>(null)

  // Used for cancelling and after success alike. Once the request is complete, the abort has
  // nothing left to stop. The promise is resolved before hiding, so whoever waits for the dialog
  // goes on.
  const close = () => {
    sending.current?.abort()
    modal.resolve(undefined)
    void modal.hide()
  }
  const submit = async () => {
    const attempt = new AbortController()
    sending.current = attempt
    setState('sending')
    try {
      await reportContent({ id: contentId, type, details }, attempt.signal)
    } catch (error) {
      // A request aborted by closing also ends up here. It is no failure to log or show, as the
      // dialog is already on its way out. The check uses this attempt's own signal, not whatever
      // the ref holds by then.
      if (attempt.signal.aborted) return
      log.warn('A report could not be sent:', error)
      // Type and details stay as they were, so people can submit again without writing anew.
      setState('failed')
      return
    }
    toastActions.add(t('Thank you for your report'))
    close()
  }
  // Once something is typed, or a report has been sent off or has failed, only the buttons close
  // the dialog, so a stray click beside it doesn't lose the text. An untouched form can be
  // dismissed freely.
  return (
    <EditDialog
      title={t('Report Content')}
      onCancel={close}
      onlyButtonsClose={state !== 'writing' || details !== ''}
      cancelText={t('Cancel')}
      className="gap-4"
      actions={
        <Button loading={state === 'sending'} onClick={() => void submit()}>
          {t('Submit')}
        </Button>
      }
    >
      <TextInput
        label={t('Report Content ID')}
        readOnly
        dir="auto"
        data-autofocus={!isSmall || undefined}
        value={contentId}
      />
      <AdaptiveSelect
        label={t('Report Type')}
        allowDeselect={false}
        data={TYPES.map(value => ({ value, label: t(value) }))}
        value={type}
        onChange={chosen => setType(chosen ?? type)}
      />
      <GrowingTextarea
        label={t('Details')}
        dir="auto"
        minRows={3}
        maxRows={10}
        value={details}
        onChange={event => setDetails(event.currentTarget.value)}
      />
      {state === 'failed' && (
        <p role="alert" className="text-tint-error">
          {t('Your report could not be sent. Please try again.')}
        </p>
      )}
    </EditDialog>
  )
})

// Runs on import, so the module has to be loaded before the dialog can be opened by its name.
registerDialog('report-content', ReportContent)
