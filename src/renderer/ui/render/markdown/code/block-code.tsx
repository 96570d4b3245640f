/*
 * Draws a block of code under a header with its language and its buttons. A block with a name
 * first goes through a wrapper that reads its folded state from the shared store and decides
 * whether it is long enough to fold; one without a name is drawn directly. Either way the same
 * component draws the result. What is shown is the given code, while preview, publishing and
 * copying take what completeCode makes of it.
 */
import { ActionIcon, Loader, useComputedColorScheme } from '@mantine/core'
import { IconCheck, IconChevronRight, IconCopy, IconEye, IconWorldUpload } from '@tabler/icons-react'
import { type MouseEvent, memo, type ReactNode } from 'react'
import { isRenderableCodeLanguage } from '../../../../core/artifacts/asset-paths'
import { containsText } from '../../../../core/format/contains-text'
import { useTranslate } from '../../../../locales/translate'
import { AppTooltip } from '../../components/app-tooltip'
import { openDialog } from '../../components/dialogs/dialogs'
import { useOpenForFoundWords } from '../../components/found-words'
import { useCopied } from '../../components/use-copied'
import './code.css'
import { CodeBody } from './code-body'
import { LanguageIcon } from './code-icons'
import { useBlockCodeCollapsedState } from './collapsed-state'

/**
 * CodeOptions and CodeRendererProps are derived from these props and spread down to the block, so
 * an option added here can be set through CodeOptionsContext without further wiring.
 */
export interface BlockCodeProps {
  code: string
  language: string
  /** Where `code` is only the beginning that is shown: gives all of it, for whatever people do with it. */
  completeCode?(beginning: string): string
  /** Names the block; one without a name cannot be folded. */
  uniqueId?: string
  /** The chat that the code of a web page is published from. */
  sessionId?: string
  /**
   * Takes away every button of the header, the one for folding too; hiddenCodeCopyButton takes
   * away only the copy button.
   */
  hiddenCodeActions?: boolean
  hiddenCodeCopyButton?: boolean
  /** The block is still being written. */
  generating?: boolean
  /**
   * Goes before the scheme of the interface, both for the theme of the code and, as data-scheme,
   * for the frame.
   */
  forceColorScheme?: 'light' | 'dark'
  onCodeCopy?(): void
  /** Called before a web page is published. */
  onPreviewWebpage?(): void
}

/** In pieces between line breaks, of which a finished block has one more than lines. */
export const CODE_BLOCK_COLLAPSE_LINE_THRESHOLD = 7

/**
 * The choice is between two components because hooks can't be called conditionally. It also lets a
 * block without a name be drawn outside a BlockCodeCollapsedStateProvider, where the hook for the
 * folded state would throw.
 */
export const BlockCode = memo((props: BlockCodeProps) =>
  props.uniqueId ? <FoldableBlock {...props} uniqueId={props.uniqueId} /> : <Block {...props} />,
)
BlockCode.displayName = 'BlockCode'

function FoldableBlock(props: BlockCodeProps & { uniqueId: string }) {
  const { collapsed, toggleCollapsed, setCollapsed } = useBlockCodeCollapsedState(props.uniqueId)
  // A search that matches the code unfolds the block. It sets the state rather than toggling it,
  // so a block that is already open stays open. Only the shown code is searched, not what
  // completeCode would add.
  useOpenForFoundWords(
    words => containsText(words, [props.code]),
    () => setCollapsed(false),
  )
  // The limit ends the split at 8 pieces, enough to know that there are more than 7, however long
  // the code is. With the line break at the end, 6 lines give 7 pieces and can't be folded, while
  // 7 lines give 8 and can.
  const pieces = props.code.split('\n', CODE_BLOCK_COLLAPSE_LINE_THRESHOLD + 1).length
  return (
    <Block {...props} fold={pieces > CODE_BLOCK_COLLAPSE_LINE_THRESHOLD ? { collapsed, toggleCollapsed } : undefined} />
  )
}

/**
 * Given only to a block that has a name and is long enough. Without it there is no fold button,
 * and the block isn't marked as collapsed even if the store says so.
 */
interface Fold {
  collapsed: boolean
  toggleCollapsed(): void
}

/**
 * Without completeCode the shown code counts as the whole, so the buttons can call it without
 * asking. They do so when clicked, with the code of the latest drawing.
 */
function Block({
  code,
  completeCode = code => code,
  language,
  hiddenCodeActions = false,
  hiddenCodeCopyButton = false,
  generating = false,
  forceColorScheme,
  uniqueId,
  sessionId,
  onCodeCopy,
  onPreviewWebpage,
  fold,
}: BlockCodeProps & { fold?: Fold }) {
  const t = useTranslate()
  const computedScheme = useComputedColorScheme()
  const isLight = (forceColorScheme ?? computedScheme) === 'light'
  return (
    <div
      className="code-block"
      dir="ltr"
      data-scheme={forceColorScheme}
      data-generating={generating || undefined}
      data-collapsed={fold?.collapsed || undefined}
    >
      <div className="code-header">
        {generating ? <Loader size={14} color="parlane-secondary" aria-hidden /> : <LanguageIcon language={language} />}
        <span className="code-language">{language.toUpperCase()}</span>
        {!hiddenCodeActions && (
          <div className="code-actions">
            {isRenderableCodeLanguage(language) && (
              <HeaderButton
                label={t('Preview')}
                opensPage
                onClick={() =>
                  void openDialog('artifact-preview', { htmlCode: completeCode(code), uniqueId, sessionId })
                }
              >
                <IconEye size={16} />
              </HeaderButton>
            )}
            {isRenderableCodeLanguage(language) && code.trim() && (
              <HeaderButton
                label={t('Publish Webpage')}
                onClick={() => {
                  onPreviewWebpage?.()
                  void openDialog('loftwell-publish', { html: completeCode(code), uniqueId, sessionId })
                }}
              >
                <IconWorldUpload size={16} />
              </HeaderButton>
            )}
            {!hiddenCodeCopyButton && <CopyButton getCode={() => completeCode(code)} onCopy={onCodeCopy} />}
            {fold && (
              <HeaderButton label={t(fold.collapsed ? 'Expand' : 'Collapse')} onClick={fold.toggleCollapsed}>
                <IconChevronRight size={16} className={fold.collapsed ? undefined : 'rotate-90'} />
              </HeaderButton>
            )}
          </div>
        )}
      </div>
      <CodeBody
        code={code}
        language={language}
        theme={isLight ? 'one-light' : 'one-dark-pro'}
        generating={generating}
      />
    </div>
  )
}

/**
 * Block hands over a function instead of the text, so that drawing the header doesn't itself call
 * completeCode. onCopy runs only once the promise of copy has been fulfilled; after a rejection it
 * isn't called.
 */
function CopyButton({ getCode, onCopy }: { getCode(): string; onCopy?(): void }) {
  const t = useTranslate()
  const { copied, copy } = useCopied(getCode)
  return (
    <HeaderButton label={t('copy')} onClick={() => void copy().then(onCopy)}>
      {copied ? <IconCheck size={16} className="text-tint-success" /> : <IconCopy size={16} />}
    </HeaderButton>
  )
}

interface HeaderButtonProps {
  label: string
  /** Shows what a model has made, which may also happen by itself. */
  opensPage?: boolean
  /**
   * Gets no event, as handleClick has already dealt with it.
   */
  onClick(): void
  children: ReactNode
}

function HeaderButton({ label, opensPage, onClick, children }: HeaderButtonProps) {
  // The block may stand in something that can be clicked itself.
  const handleClick = (event: MouseEvent) => {
    // Both calls are needed: this one keeps the click from handlers further up, and preventDefault
    // cancels what the browser would do by itself, such as following a link around the block.
    event.stopPropagation()
    event.preventDefault()
    onClick()
  }
  // The button holds nothing but an icon, so the label serves both as the tooltip, after one
  // second, and as the name that screen readers say.
  return (
    <AppTooltip label={label} openDelay={1000}>
      <ActionIcon size={26} aria-label={label} data-opens-page={opensPage} onClick={handleClick}>
        {children}
      </ActionIcon>
    </AppTooltip>
  )
}
