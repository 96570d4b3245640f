import type { ElementContent } from 'hast'
import { type Components, type ExtraProps, toJsxRuntime } from 'hast-util-to-jsx-runtime'
import { type ComponentProps, Fragment, type MouseEvent, memo, use } from 'react'
import { jsx, jsxs } from 'react/jsx-runtime'
import { useTranslate } from '../../../locales/translate'
import { CodeOptionsContext } from './code/code-options'
import { CodeRenderer } from './code/code-renderer'
import { Formula } from './formula'
import { NamedFileLink } from './links/named-file-link'
import { parseFilePath } from './links/named-files'
import { isLongAddress, openLongAddress } from './links/open-long-address'
import { SandboxFileLink } from './links/sandbox-file-link'
import { parseSandboxLinkHref } from './links/sandbox-link'
import { Picture } from './pictures/picture'
import { isOfWeb } from './pictures/web-pictures'
import { useIsOnPage } from './use-is-on-page'

/** A paragraph, a list, a table and so on. Drawn again only when its node is another one. */
export const Block = memo(({ node }: { node: ElementContent }) => {
  if (node.type === 'text') return <p className="whitespace-pre-wrap">{node.value}</p>
  if (node.type !== 'element') return null
  const { tagName, properties, children } = node
  // The text itself says in which direction it is read.
  if (tagName !== 'ul' && tagName !== 'ol') return draw({ ...node, properties: { ...properties, dir: 'auto' } })

  const List = tagName
  const items = children.filter(child => child.type === 'element')
  return (
    <List dir="auto" start={typeof properties.start === 'number' ? properties.start : undefined}>
      {items.map((item, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: an item is known by its place
        <Item key={index} node={item} />
      ))}
    </List>
  )
})
Block.displayName = 'Block'

/** Lists can be long, and while one is written only its last item changes. */
const Item = memo(({ node }: { node: ElementContent }) => draw(node))
Item.displayName = 'Item'

function draw(node: ElementContent) {
  return toJsxRuntime(node, { Fragment, jsx, jsxs, components, ignoreInvalidStyle: true, passNode: true })
}

const components: Components = {
  pre: ({ children }) => children,
  code: Code,
  a: Link,
  img: Picture,
  table: Table,
  input: TaskBox,
}

function Code({ node, className, children }: ComponentProps<'code'> & ExtraProps) {
  const { textId, completeCode, ...options } = use(CodeOptionsContext)
  if (className?.includes('language-math'))
    return <Formula source={String(children ?? '')} display={!className.includes('math-inline')} />
  const {
    'data-code-index': index = -1,
    'data-code-generating': generating,
    'data-code-open': isOpen,
  } = node?.properties ?? {}
  return (
    <CodeRenderer
      {...options}
      className={className}
      uniqueId={textId && `${textId}-code-${index}`}
      generating={generating === true}
      completeCode={isOpen ? completeCode : undefined}
    >
      {children}
    </CodeRenderer>
  )
}

function Link({ node: _, href, children, ...others }: ComponentProps<'a'> & ExtraProps) {
  const { sessionId } = use(CodeOptionsContext)
  const isOnPage = useIsOnPage()
  const file = isOnPage ? parseSandboxLinkHref(href) : undefined
  const isFootnote = href?.startsWith('#')
  const handleClick = (event: MouseEvent) => {
    event.stopPropagation()
    if (event.button > 1) return // a menu
    if (sessionId && href && isOfWeb(href) && isLongAddress(href, event.currentTarget.textContent)) {
      event.preventDefault()
      void openLongAddress(href, sessionId)
      return
    }
    if (!isFootnote || !href) return
    // Followed as a link, it would lead the program to another page. Other texts may have the same footnotes.
    event.preventDefault()
    const text = event.currentTarget.closest('.markdown')
    text?.querySelector(`#${CSS.escape(href.slice(1))}`)?.scrollIntoView({ block: 'nearest' })
  }
  if (file) {
    return (
      <SandboxFileLink target={file} sessionId={sessionId}>
        {children}
      </SandboxFileLink>
    )
  }
  // A model names files like pages of the web. What nothing opens doesn't look like a link.
  if (isOnPage && href && !isFootnote && !isOfWeb(href) && !/^mailto:/i.test(href)) {
    const path = parseFilePath(href)
    if (path && sessionId) {
      return (
        <NamedFileLink path={path} sessionId={sessionId}>
          {children}
        </NamedFileLink>
      )
    }
    return (
      <span {...others} title={href}>
        {children}
      </span>
    )
  }
  return (
    <a
      {...others}
      href={href}
      target={isFootnote ? undefined : '_blank'}
      rel="noreferrer"
      onClick={handleClick}
      onAuxClick={handleClick}
    >
      {children}
    </a>
  )
}

function Table({ node: _, ...table }: ComponentProps<'table'> & ExtraProps) {
  return (
    <div className="table-frame" dir={table.dir}>
      <table {...table} />
    </div>
  )
}

/** Of a task in a list. */
function TaskBox({ node: _, ...input }: ComponentProps<'input'> & ExtraProps) {
  const t = useTranslate()
  return <input {...input} aria-label={t('Task')} />
}
