// Which drawings may be drawn: those that ask nobody for anything, run nothing, and come to an end.

/** References can nest, so that a thousand letters draw a billion shapes. */
const MOST_DRAWN_ELEMENTS = 10_000

const SAFE_SVG_ELEMENT_NAMES: ReadonlySet<string> = new Set(
  [
    'a circle clippath defs desc ellipse feblend fecolormatrix fecomponenttransfer fecomposite feconvolvematrix',
    'fediffuselighting fedisplacementmap fedistantlight fedropshadow feflood fefunca fefuncb fefuncg fefuncr',
    'fegaussianblur femerge femergenode femorphology feoffset fepointlight fespecularlighting fespotlight fetile',
    'feturbulence filter g line lineargradient marker mask path pattern polygon polyline radialgradient rect stop',
    'style svg switch symbol text textpath title tspan use view',
  ].flatMap(names => names.split(' ')),
)
const RESOURCE_ATTRIBUTE_NAMES: ReadonlySet<string> = new Set(['background', 'data', 'href', 'poster', 'src'])
const SVG_NAMESPACE = 'http://www.w3.org/2000/svg'
const DECLARATIONS = 'http://www.w3.org/2000/xmlns/'

/** Whether the drawing could load or run something. */
export function svgHasUnsafeResources(document: Document): boolean {
  return [...document.querySelectorAll('*')].some(element => {
    const name = element.localName.toLowerCase()
    if (element.namespaceURI && element.namespaceURI !== SVG_NAMESPACE) return true
    if (!SAFE_SVG_ELEMENT_NAMES.has(name)) return true
    if (name === 'style' && hasUnsafeSvgResourceValue(element.textContent ?? '')) return true
    return [...element.attributes].some(isUnsafeAttribute)
  })
}

function isUnsafeAttribute({ namespaceURI, localName, value }: Attr): boolean {
  if (namespaceURI === DECLARATIONS) return false
  const name = localName.toLowerCase()
  if (name.startsWith('on') || hasUnsafeSvgResourceValue(value)) return true
  return RESOURCE_ATTRIBUTE_NAMES.has(name) && !/^#\S+$/.test(value.trim())
}

const UNSAFE_VALUE = /\\|\/\*|@import|(data|blob|file|https?|javascript):|(image|image-set|cross-fade)\s*\(/i
const OWN_REFERENCE = /url\(\s*(["']?)#[^\s)"'\\]+\1\s*\)/gi

/** References to other parts of the same drawing are safe. */
export function hasUnsafeSvgResourceValue(value: string): boolean {
  return UNSAFE_VALUE.test(value) || /url\s*\(/i.test(value.replace(OWN_REFERENCE, ''))
}

/** Whether all that is drawn, with everything that references repeat, stays within what a page can draw at once. */
export function isDrawable(document: Document): boolean {
  const sizes = new Map<Element, number>()

  function measure(element: Element): number {
    const known = sizes.get(element)
    if (known !== undefined) return known
    sizes.set(element, Number.POSITIVE_INFINITY) // A part that contains itself never ends.
    const parts = [...element.children, ...findReferences(element)]
    const size = parts.reduce((sum, part) => (sum > MOST_DRAWN_ELEMENTS ? sum : sum + measure(part)), 1)
    sizes.set(element, size)
    return size
  }

  const findReferences = (element: Element) =>
    [...element.attributes].flatMap(({ localName, value }) => {
      const isDrawn = localName === 'href' && element.localName !== 'a' // a link draws nothing
      const id = isDrawn ? value.trim() : /url\(\s*["']?(#[^\s)"'\\]+)/i.exec(value)?.[1]
      return (id?.startsWith('#') && document.getElementById(id.slice(1))) || []
    })

  return measure(document.documentElement) <= MOST_DRAWN_ELEMENTS
}
