// Puts the scripts, styles and pictures of a page into the page itself, so that it works wherever it is taken.
import { decodeBase64Text } from '../base64'
import { getMimeType, isLocalAssetRef, resolveAssetPath } from './asset-paths'

export type ReadAsset = (path: string) => Promise<{ success: boolean; base64?: string }>

/** Looks at each character once, as a page can hold a million beginnings without an end. */
const ELEMENT = /<(script|link|img)\b([^<>]*)>/gi
const SCRIPT_END = /<\/script\s*>/gi

export async function inlineSandboxHtmlAssets(html: string, pagePath: string, readAsset: ReadAsset): Promise<string> {
  const pieces: (string | Promise<string>)[] = []
  let end = 0
  ELEMENT.lastIndex = 0
  for (let match = ELEMENT.exec(html); match; match = ELEMENT.exec(html)) {
    const [element, name = '', attributes = ''] = match
    const isScript = name.toLowerCase() === 'script'
    let next = match.index + element.length
    if (isScript) {
      SCRIPT_END.lastIndex = next
      if (!SCRIPT_END.exec(html)) break // All that follows is its text.
      next = SCRIPT_END.lastIndex
    }
    const written = html.slice(match.index, next)
    const inline = isScript ? inlineScript : name.toLowerCase() === 'link' ? inlineStyleSheet : inlineImage
    const read = createReader(pagePath, readAsset)
    pieces.push(
      html.slice(end, match.index),
      inline(attributes, read).then(replaced => replaced ?? written),
    )
    end = next
    ELEMENT.lastIndex = next
  }
  return [...(await Promise.all(pieces)), html.slice(end)].join('')
}

interface Asset {
  base64: string
  type: string
}
type Read = (attribute: Attribute | undefined, type: RegExp) => Promise<Asset | undefined>

/** Reads what an attribute names, if it is of the kind that belongs there: a page must not take along what it only names. */
const createReader =
  (pagePath: string, readAsset: ReadAsset): Read =>
  async (attribute, wanted) => {
    if (!attribute?.value || !isLocalAssetRef(attribute.value)) return undefined
    const path = resolveAssetPath(pagePath, attribute.value)
    const type = getMimeType(path)
    if (!wanted.test(type)) return undefined
    const { success, base64 } = await readAsset(path)
    return success && base64 ? { base64, type } : undefined
  }

async function inlineScript(attributes: string, read: Read): Promise<string | undefined> {
  const source = findAttribute(attributes, 'src')
  const file = await read(source, /^text\/javascript$/)
  if (!file || !source) return undefined
  // As text it would run before the page is there.
  if (findAttribute(attributes, 'defer') || findAttribute(attributes, 'async'))
    return `<script${replaceSource(attributes, source, file)}></script>`
  const others = attributes.replace(source.text, '').trim()
  const text = decodeBase64Text(file.base64).replace(/<\/(?=script)/gi, '<\\/')
  return `<script${others && ` ${others}`}>\n${text}\n</script>`
}

async function inlineStyleSheet(attributes: string, read: Read): Promise<string | undefined> {
  if (findAttribute(attributes, 'rel')?.value?.toLowerCase() !== 'stylesheet') return undefined
  const file = await read(findAttribute(attributes, 'href'), /^text\/css$/)
  return file && `<style>\n${decodeBase64Text(file.base64).replace(/<\/(?=style)/gi, '<\\/')}\n</style>`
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
