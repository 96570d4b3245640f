/*
 * Shows long texts in a dialog where they can be scrolled and copied, either as they are given,
 * read from storage by key, or written as JSON from a record. Both registered dialogs only work
 * out a title, a text and the button labels, and hand them to one common frame. That frame owns
 * the way out: it first answers whoever opened the dialog, then hides it, and removes it once it
 * has faded. Importing the module registers both names, which has to happen before openDialog is
 * called with either.
 */
import { type NiceModalHandler, useModal } from '@ebay/nice-modal-react'
import { Button, Loader } from '@mantine/core'
import { IconCheck, IconCopy } from '@tabler/icons-react'
import { type ReactNode, useMemo } from 'react'
import { useTranslate } from '../../../../locales/translate'
import { useBlob } from '../../stored-images/use-blob'
import { AdaptiveModal } from '../adaptive-modal'
import { PlainText } from '../plain-text'
import { useCopied } from '../use-copied'
import { registerDialog, removeDialog } from './dialogs'
import { createFreshDialog } from './fresh-dialog'

interface ContentViewerProperties {
  title?: string
  /**
   * Wins over storageKey. An empty string counts as given, too: it shows the notice for no content
   * and reads nothing.
   */
  content?: string
  /** Where the text is kept, when it is not given itself. */
  storageKey?: string
  /**
   * The label, or the value where there is none, is the React key of its line, so it has to differ
   * between entries.
   */
  metadata?: readonly { label?: string; value: string }[]
}

interface JsonViewerProperties {
  title: string
  data: unknown
}

/**
 * Merged into the list of dialogs, so that openDialog checks the properties by name. The answer is
 * undefined because there is nothing to decide.
 */
declare module './dialogs' {
  interface Dialogs {
    'content-viewer': { properties: ContentViewerProperties; answer: undefined }
    'json-viewer': { properties: JsonViewerProperties; answer: undefined }
  }
}

/** Shows a text as it is, such as what was read from a file. */
export const ContentViewer = createFreshDialog(({ title, content, storageKey, metadata }: ContentViewerProperties) => {
  const t = useTranslate()
  // A hook can't be skipped, so a given text passes no key instead.
  const stored = useBlob(content === undefined ? storageKey : undefined)
  // Undefined means that the storage has not answered yet, null that it holds nothing. Null
  // therefore ends the loader and becomes an empty text; without the check of storageKey, a dialog
  // given neither would load forever.
  const isLoading = content === undefined && storageKey !== undefined && stored === undefined
  return (
    <TextDialog
      modal={useModal()}
      title={title ?? t('Content')}
      text={content ?? stored ?? ''}
      isLoading={isLoading}
      copyLabels={[t('Copy'), t('Copy')]}
    >
      {metadata?.map(({ label, value }) => (
        <p key={label ?? value} className="pb-1 text-xs wrap-anywhere text-tint-tertiary">
          {label ? t('{{label}}: {{value}}', { label, value }) : value}
        </p>
      ))}
    </TextDialog>
  )
})

/** Shows a record as the program keeps it. */
export const JsonViewer = createFreshDialog(({ title, data }: JsonViewerProperties) => {
  const t = useTranslate()
  // Kept while the record stays the same, so that drawing again, as when the dialog closes, does
  // not write it out anew.
  const text = useMemo(() => JSON.stringify(data, null, 2), [data])
  return <TextDialog modal={useModal()} title={title} text={text} copyLabels={[t('copy'), t('copied to clipboard')]} />
})

interface TextDialogProperties {
  modal: NiceModalHandler
  title: string
  text: string
  isLoading?: boolean
  /** Before and after a click. */
  copyLabels: [string, string]
  children?: ReactNode
}

function TextDialog({ modal, title, text, isLoading, copyLabels, children }: TextDialogProperties) {
  const t = useTranslate()
  // Copies the whole text, not what is scrolled into view.
  const { copied, copy } = useCopied(text)
  // Hiding alone would leave the promise of openDialog pending, so the answer comes first. The
  // state stays until the fade ends, and removeDialog then drops it unless the dialog was opened
  // again.
  const close = () => {
    modal.resolve()
    void modal.hide()
  }
  return (
    // Gone for good once it has closed: a text may be as long as a library.
    <AdaptiveModal
      opened={modal.visible}
      onClose={close}
      onExitTransitionEnd={() => removeDialog(modal)}
      title={<span className="line-clamp-3 wrap-anywhere">{title}</span>}
      size="lg"
    >
      {children}
      {isLoading ? (
        <div className="grid min-h-50 place-items-center">
          <Loader size="sm" />
        </div>
      ) : (
        <section
          aria-label={t('Content')}
          // biome-ignore lint/a11y/noNoninteractiveTabindex: long texts are scrolled with the keyboard, too
          tabIndex={0}
          className="max-h-[60dvh] overflow-y-auto rounded-md border border-line bg-background-secondary px-3 py-2 font-mono text-xs leading-relaxed whitespace-pre-wrap wrap-anywhere select-text [unicode-bidi:plaintext] *:[unicode-bidi:plaintext]"
        >
          {text ? <PlainText text={text} /> : <p className="text-tint-tertiary">{t('No content available')}</p>}
        </section>
      )}
      <AdaptiveModal.Actions>
        <AdaptiveModal.CloseButton onClick={close} />
        <Button
          disabled={!text}
          leftSection={copied ? <IconCheck size={16} /> : <IconCopy size={16} />}
          onClick={() => void copy()}
        >
          {copyLabels[copied ? 1 : 0]}
        </Button>
      </AdaptiveModal.Actions>
    </AdaptiveModal>
  )
}

registerDialog('content-viewer', ContentViewer)
registerDialog('json-viewer', JsonViewer)
