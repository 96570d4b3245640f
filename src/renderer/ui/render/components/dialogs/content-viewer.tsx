import NiceModal, { useModal } from '@ebay/nice-modal-react'
import { Button, Loader } from '@mantine/core'
import { IconCheck, IconCopy } from '@tabler/icons-react'
import { useTranslate } from '../../../../locales/translate'
import { PlainText } from '../../markdown/plain-text'
import { useBlob } from '../../stored-images/use-blob'
import { AdaptiveModal } from '../adaptive-modal'
import { useCopied } from '../use-copied'
import { registerDialog, removeDialog } from './dialogs'

interface ContentViewerProperties {
  title?: string
  content?: string
  /** Where the text is kept, when it is not given itself. */
  storageKey?: string
  metadata?: readonly { label?: string; value: string }[]
}

declare module './dialogs' {
  interface Dialogs {
    'content-viewer': { properties: ContentViewerProperties; answer: undefined }
  }
}

/** Shows a text as it is, such as what was read from a file. */
export const ContentViewer = NiceModal.create(({ title, content, storageKey, metadata }: ContentViewerProperties) => {
  const t = useTranslate()
  const modal = useModal()
  const stored = useBlob(content === undefined ? storageKey : undefined)
  const text = content ?? stored ?? ''
  const isLoading = content === undefined && storageKey !== undefined && stored === undefined
  const { copied, copy } = useCopied(text)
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
      title={<span className="line-clamp-3 wrap-anywhere">{title ?? t('Content')}</span>}
      size="lg"
    >
      {metadata?.map(({ label, value }) => (
        <p key={label ?? value} className="pb-1 text-xs wrap-anywhere text-tint-tertiary">
          {label ? `${label}: ${value}` : value}
        </p>
      ))}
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
          {t('Copy')}
        </Button>
      </AdaptiveModal.Actions>
    </AdaptiveModal>
  )
})

registerDialog('content-viewer', ContentViewer)
