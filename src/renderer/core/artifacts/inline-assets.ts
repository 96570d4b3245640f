// Puts the scripts, styles and pictures of a page into the page itself, so that it works wherever it is taken.

import { decodeBase64Text } from '../../../shared/base64'
import { getMimeType } from '../../../shared/files/media-types'
import { isLocalAssetRef, resolveAssetPath } from './asset-paths'

export type ReadAsset = (path: string) => Promise<{ success: boolean; base64?: string }>

/** Looks at each character once, as a page can hold a million beginnings without an end. */
const ELEMENT = /<(?:(script|style|link|img|title|textarea)\b([^<>]*)>|!(?=--))/gi
/** Of what holds a text, in which nothing else begins. */
const ENDS: Readonly<Record<string, RegExp | undefined>> = {
  script: /<\/script\s*>/gi,
  style: /<\/style\s*>/gi,
  title: /<\/title\s*>/gi,
  textarea: /<\/textarea\s*>/gi,
  comment: /--!?>/g,
}

export async function inlineSandboxHtmlAssets(html: string, pagePath: string, readAsset: ReadAsset): Promise<string> {
  const pieces: (string | Promise<string>)[] = []
  let end = 0
  ELEMENT.lastIndex = 0
  for (let match = ELEMENT.exec(html); match; match = ELEMENT.exec(html)) {
    const [element, name = 'comment', attributes = ''] = match
    const kind = name.toLowerCase()
    let next = match.index + element.length
    const ending = ENDS[kind]
    if (ending) {
      ending.lastIndex = next
      if (!ending.exec(html)) break // All that follows is its text.
      next = ending.lastIndex
    }
    const written = html.slice(match.index, next)
    const read = createReader(pagePath, readAsset)
    const inline = {
      script: () => inlineScript(attributes, read),
      style: () => inlineNamedFiles(written, read),
      link: () => inlineStyleSheet(attributes, read, readAsset),
      img: () => inlineImage(attributes, read),
    }[kind]
    pieces.push(html.slice(end, match.index), inline?.().then(replaced => replaced ?? written) ?? written)
    end = next
    ELEMENT.lastIndex = next
  }
  return [...(await Promise.all(pieces)), html.slice(end)].join('')
}

interface Asset {
  path: string
  base64: string
  type: string
}
type Read = (attribute: Pick<Attribute, 'value'> | undefined, type: RegExp) => Promise<Asset | undefined>

/** Reads what an attribute names, if it is of the kind that belongs there: a page must not take along what it only names. */
const createReader =
  (pagePath: string, readAsset: ReadAsset): Read =>
  async (attribute, wanted) => {
    if (!attribute?.value || !isLocalAssetRef(attribute.value)) return undefined
    const path = resolveAssetPath(pagePath, attribute.value)
    const type = getMimeType(path)
    if (!wanted.test(type)) return undefined
    const { success, base64 } = await readAsset(path)
    return success && base64 ? { path, base64, type } : undefined
  }

async function inlineScript(attributes: string, read: Read): Promise<string | undefined> {
  const source = findAttribute(attributes, 'src')
  const file = await read(source, /^text\/javascript$/)
  if (!file || !source) return undefined
  const text = decodeBase64Text(file.base64)
  // As text it would run before the page is there, or take the rest of the page for its own.
  if (findAttribute(attributes, 'defer') || findAttribute(attributes, 'async') || text.includes('<!--'))
    return `<script${replaceSource(attributes, source, file)}></script>`
  const others = attributes.replace(source.text, '').trim()
  return `<script${others && ` ${others}`}>\n${text.replace(/<\/(?=script)/gi, '<\\/')}\n</script>`
}

async function inlineStyleSheet(attributes: string, read: Read, readAsset: ReadAsset): Promise<string | undefined> {
  if (findAttribute(attributes, 'rel')?.value?.toLowerCase() !== 'stylesheet') return undefined
  const file = await read(findAttribute(attributes, 'href'), /^text\/css$/)
  if (!file) return undefined
  // What it names lies beside it, and not beside the page.
  const styles = await inlineNamedFiles(decodeBase64Text(file.base64), createReader(file.path, readAsset))
  return `<style>\n${styles.replace(/<\/(?=style)/gi, '<\\/')}\n</style>`
}

const NAMED_FILE = /\burl\(\s{0,9}(?:"([^"()]{1,999})"|'([^'()]{1,999})'|([^"'()\s]{1,999}))\s{0,9}\)/gi

/** The pictures and fonts of styles. */
async function inlineNamedFiles(styles: string, read: Read): Promise<string> {
  const pieces: (string | Promise<string>)[] = []
  let end = 0
  for (const { 0: written, 1: quoted, 2: singleQuoted, 3: bare, index } of styles.matchAll(NAMED_FILE)) {
    const file = read({ value: quoted ?? singleQuoted ?? bare }, /^(image|font)\//)
    const inline = file.then(found => (found ? `url("data:${found.type};base64,${found.base64}")` : written))
    pieces.push(styles.slice(end, index), inline)
    end = index + written.length
  }
  return [...(await Promise.all(pieces)), styles.slice(end)].join('')
}

async function inlineImage(attributes: string, read: Read): Promise<string | undefined> {
  const source = findAttribute(attributes, 'src')
  const file = await read(source, /^image\//)
  return file && source && `<img${replaceSource(attributes, source, file)}>`
}

interface Attribute {
  /** As it was written, with the blank before it. */
  text: string
  /** Only of one in quotes. */
  value?: string
}

function findAttribute(attributes: string, name: string): Attribute | undefined {
  const match = new RegExp(`\\s${name}(?:\\s*=\\s*(?:"([^"]*)"|'([^']*)')|(?![\\w-]))`, 'i').exec(attributes)
  return match ? { text: match[0], value: match[1] ?? match[2] } : undefined
}

const replaceSource = (attributes: string, source: Attribute, { type, base64 }: Asset) =>
  attributes.replace(source.text, () => ` src="data:${type};base64,${base64}"`)
