/*
 * Shows a dialog that explains why a file failed and offers the next step. The error goes through
 * `Explanation`, which picks the most specific wording it can find, while `needsSignIn` decides on
 * an additional button. Links in the text and the buttons share one `close`, so whoever opened the
 * dialog gets its promise settled whichever way people leave. Loading the module registers the
 * dialog under its name.
 */
import { useModal } from '@ebay/nice-modal-react'
import { Alert, Button } from '@mantine/core'
import { IconAlertCircle } from '@tabler/icons-react'
import { isSessionAttachmentRagAuthError } from '../../../../shared/errors/attachment-errors'
import { PARSER_SIGN_IN_REQUIRED_ERROR } from '../../../../shared/errors/file-preprocess-errors'
import { useTranslate } from '../../../locales/translate'
import { settingsNavigation } from '../../../platform/ui-state/settings-navigation'
import { AdaptiveModal } from '../components/adaptive-modal'
import { registerDialog } from '../components/dialogs/dialogs'
import { createFreshDialog } from '../components/dialogs/fresh-dialog'
import { explainAttachmentFailure, getFileParseErrorI18nKey } from './attachment-failures'
import { HostedErrorText } from './hosted-error-text'

interface FileParseErrorProperties {
  /**
   * Either a code or a whole sentence from a service; `Explanation` tells them apart.
   */
  errorCode: string
  fileName?: string
}

/**
 * Merges the dialog's name and properties into the shared interface. The answer is undefined
 * because `close` resolves without a value.
 */
declare module '../components/dialogs/dialogs' {
  interface Dialogs {
    'file-parse-error': { properties: FileParseErrorProperties; answer: undefined }
  }
}

/** Says why a file could not be taken in, and what can be done about it. */
export const FileParseError = createFreshDialog(({ errorCode, fileName }: FileParseErrorProperties) => {
  const t = useTranslate()
  const modal = useModal()
  // Resolving settles the opener's promise at once; hiding then sets `visible` to false, and
  // nobody waits for it.
  const close = () => {
    modal.resolve()
    void modal.hide()
  }
  return (
    <AdaptiveModal opened={modal.visible} onClose={close} title={t('File Processing Error')}>
      {fileName && (
        <p className="pb-3 text-xs wrap-anywhere text-tint-tertiary">
          {t('{{label}}: {{value}}', { label: t('File'), value: fileName })}
        </p>
      )}
      <Alert variant="light" color="parlane-warning" radius="md" icon={<IconAlertCircle />}>
        <Explanation errorCode={errorCode} onLeave={close} />
      </Alert>
      <AdaptiveModal.Actions>
        {needsSignIn(errorCode) && (
          <Button
            onClick={() => {
              // Closes first, so that the dialog doesn't stay over the settings page.
              close()
              settingsNavigation.navigateToSettings('/parlane-ai')
            }}
          >
            {t('Sign in to ParlaneAI')}
          </Button>
        )}
        <AdaptiveModal.CloseButton onClick={close} data-autofocus />
      </AdaptiveModal.Actions>
    </AdaptiveModal>
  )
})

registerDialog('file-parse-error', FileParseError)

/**
 * Defined below the dialog that uses it, which works because it's called only when the dialog is
 * drawn, after the module has loaded.
 */
const needsSignIn = (errorCode: string) =>
  errorCode === PARSER_SIGN_IN_REQUIRED_ERROR || isSessionAttachmentRagAuthError(errorCode)

/** What a service said, as that a key is wrong. Codes have no blanks. */
const WORDS = /\s/

/**
 * The sign-in case comes first: `explainAttachmentFailure` knows it too, but its shorter text
 * doesn't mention uploading a smaller file.
 */
function Explanation({ errorCode, onLeave }: { errorCode: string; onLeave: () => void }) {
  const t = useTranslate()
  if (isSessionAttachmentRagAuthError(errorCode)) {
    return t(
      'This large file needs ParlaneAI to finish indexing. Sign in to ParlaneAI, then retry this file. If you do not want to use ParlaneAI, remove the file and upload a smaller attachment instead.',
    )
  }
  // Used only where the list of failures has no explanation. 'mineru_api_token_required', for
  // example, is not in that list, so its text comes from the table, with a working link to the
  // parser's settings.
  const text = getFileParseErrorI18nKey(errorCode)
  return (
    explainAttachmentFailure(errorCode, t, 'continue') ??
    (text ? (
      <HostedErrorText text={text} model={t('current model')} trackingSource="file_parse_error" onLeave={onLeave} />
    ) : WORDS.test(errorCode) ? (
      errorCode
    ) : (
      t('Failed to parse file. Please try again or use a different file format.')
    ))
  )
}
