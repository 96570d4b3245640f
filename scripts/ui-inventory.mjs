// The catalogue of the interface: what each of its files defines, shows and depends on, as its source says. Builds for
// developers hand it to the page "UI Inventory".
import { readdirSync, readFileSync } from 'node:fs'
import { join, posix } from 'node:path'
import { parseSync } from 'vite'

const RENDERER = 'src/renderer'
const MODULE = 'virtual:ui-inventory'

/** In a release nobody asks for the catalogue, so it is empty there. */
export function uiInventory() {
  // Vite resolves its configuration before it loads modules, so `load` finds the final value here.
  let isRelease = false
  return {
    name: 'ui-inventory',
    configResolved({ mode }) {
      isRelease = mode === 'production'
    },
    // The leading \0 is Rollup's convention for modules that exist in no file; it keeps other
    // plugins from looking for one. `load` therefore answers to the prefixed name, not to the one
    // that the page imports.
    resolveId: id => (id === MODULE ? `\0${MODULE}` : undefined),
    load(id) {
      if (id !== `\0${MODULE}`) return undefined
      const files = isRelease ? [] : listSources()
      // A change to one of these files makes Vite load the catalogue again. A file created later
      // is not watched until `load` has run once more, as the list is made there.
      for (const path of files) this.addWatchFile(join(process.cwd(), path))
      const items = describeInterface(files.map(path => [path, readFileSync(path, 'utf8')]))
      return `export const uiInventoryItems = ${JSON.stringify(items)}
        export const uiInventoryGeneratedAt = ${JSON.stringify(new Date().toISOString())}`
    },
  }
}

/**
 * Paths are relative to the working directory and get forward slashes, because the patterns here
 * and the prefixes in AREAS are written with them. Besides markup files this takes plain .ts files
 * below a ui folder: ui/settings/sections.ts is in, core/a.ts is out.
 */
const listSources = () =>
  readdirSync(RENDERER, { recursive: true })
    .map(name => `${RENDERER}/${name.replaceAll('\\', '/')}`)
    .filter(path => /\.tsx$|\/ui\/.*\.ts$/.test(path) && !/\.(test|browser|d)\.tsx?$/.test(path))

/** Takes pairs of path and text. Only files with markup are described; the others may name routes. */
export function describeInterface(sources) {
  // Each text is parsed and flattened once, as both the search for routes and the description walk
  // the same nodes.
  const files = sources.map(([path, text]) => {
    const { program } = parseSync(path, text)
    return { path, text, program, nodes: listNodes(program) }
  })
  // Routes must be gathered from all files before the .ts files drop out below, since those may
  // name them. The keys are resolved import targets such as src/renderer/ui/shell/gate/gate, which
  // is why the lookup takes the ending off a path.
  const routes = new Map(files.flatMap(listRoutes).reverse()) // of several routes to one file the first counts
  return files
    .filter(({ path }) => path.endsWith('.tsx'))
    .map(file => describeFile(file, routes.get(withoutEnding(file.path))))
    .sort((one, other) => (one.path < other.path ? -1 : 1))
}

/**
 * Components come from the top level of the program, states, variants and text from a walk over
 * every node, and platforms from patterns on the raw text.
 */
function describeFile({ path, text, program, nodes }, route) {
  const found = { components: listDefined(program), states: [], variants: [], text: [] }
  for (const node of nodes) {
    if (node.type === 'VariableDeclarator') found.states.push(...listStates(node))
    if (node.type === 'JSXAttribute') {
      found.variants.push(...readVariant(node))
      // A label given as {t('Save')} reads as "" here, but its words still come in through the
      // call to `t` further down.
      if (TEXT_PROPERTIES.has(node.name.name)) found.text.push(readText(node.value))
    }
    if (node.type === 'JSXText') found.text.push(node.value.replace(/\s+/g, ' ').trim())
    // A call through an object, such as i18n.t('Save'), has no plain callee name and does not
    // count.
    if (node.type === 'CallExpression' && /^(t|translate)$/.test(node.callee.name)) {
      found.text.push(readText(node.arguments[0]))
    }
  }
  // Something without a letter in any script is no text: this drops the "" of unreadable values as
  // well as a lone "7".
  found.text = found.text.filter(words => /\p{L}/u.test(words))
  // A Set keeps the order of first appearance, so a word shown twice is listed once, at its first
  // place.
  const lists = Object.fromEntries(Object.entries(found).map(([name, values]) => [name, [...new Set(values)]]))
  // Cuts off "src/renderer/", so src/renderer/ui/shell/gate/gate.tsx becomes ui/shell/gate/gate,
  // the form that AREAS and `getKind` compare with.
  const title = withoutEnding(path).slice(RENDERER.length + 1)
  const signals = SIGNALS.filter(({ pattern }) => pattern.test(text))
  // Two signals may name the same platform: a file with both mobile signs lists mobile once but
  // keeps both notes.
  const platforms = [...new Set(signals.map(({ platform }) => platform))]
  return {
    path: withoutEnding(path),
    title,
    kind: getKind(title, text, route),
    area: AREAS.find(([folder]) => title.startsWith(folder))?.[1] ?? 'app',
    route,
    ...lists,
    platforms: platforms.length ? platforms : ['all'],
    platformNotes: signals.map(({ note }) => note),
    previewModes: platforms.includes('mobile') ? ['desktop-wide', 'narrow/mobile-layout'] : [],
    // This project has no server of component stories.
    stories: [],
    previewLinks: [],
  }
}

/** The first folder that a file lies in says where it belongs. */
const AREAS = [
  ['ui/render/components/dialogs', 'modal'],
  ['ui/render/', 'common'],
  ['ui/chat/input/model-picker', 'model-selector'],
  ['ui/chat/input/', 'input'],
  ['ui/chat/message/', 'message-parts'],
  ['ui/chat/', 'chat'],
  ['ui/settings/knowledge-base/', 'knowledge-base'],
  ['ui/settings/', 'settings'],
  ['ui/dev/', 'dev'],
  ['ui/shell/about/guide', 'guide'],
  ['ui/shell/copilots/', 'copilots'],
  ['ui/shell/image-creator/', 'image-creator'],
  ['ui/shell/sidebar/session', 'session'],
  ['ui/shell/', 'layout'],
]

/**
 * The patterns see the whole text, comments included, and may overlap: `!platform.isDesktopLike`
 * matches the signals for desktop and for web, so such a file lists both.
 */
const SIGNALS = [
  {
    platform: 'mobile',
    pattern: /\buseIs(Small|Large)Screen\(/,
    note: 'responsive branch via useIsSmallScreen/useIsLargeScreen',
  },
  { platform: 'mobile', pattern: /[\s"'`]max-sm:/, note: 'styles of its own on small screens' },
  {
    platform: 'desktop',
    pattern: /\bisDesktopLike\b|\bplatform\.type\b|\bfeatureFlags\b/,
    note: 'platform branch via isDesktopLike/featureFlags',
  },
  { platform: 'web', pattern: /!platform\.isDesktopLike\b/, note: 'branch for plain browsers' },
]

/**
 * The first match wins. A frame with an Outlet stays a route-component although it has a route
 * too, and a dialog that a route shows counts as a page. The title has no file ending, so the `$`
 * stands at the end of the file's name.
 */
function getKind(title, text, route) {
  if (/\bcreate(Root)?Route\(|\bOutlet\b/.test(text)) return 'route-component'
  if (route) return 'page'
  if (/(modal|dialog)$/.test(title) || /\bcreateFreshDialog\(/.test(text)) return 'modal'
  return title.startsWith('ui/render/components/') ? 'ui' : 'component'
}

/** Components, and constants that other files take. */
function listDefined(program) {
  return program.body.flatMap(statement => {
    // `export { a }` has no declaration of its own; the statement then stands in for it, fits
    // neither kind below and yields no names.
    const isExported = statement.type === 'ExportNamedDeclaration'
    const declaration = (isExported && statement.declaration) || statement
    const names =
      declaration.type === 'VariableDeclaration'
        ? declaration.declarations.map(({ id }) => id.name)
        : declaration.type === 'FunctionDeclaration'
          ? [declaration.id.name]
          : []
    const isConstant = isExported && declaration.type === 'VariableDeclaration'
    // An exported variable passes in any spelling, such as TIDES. Everything else needs a capital
    // first and a small letter later, as in Quay, which leaves out private constants like MODULE.
    // Destructured declarations have no single name and drop out.
    return names.filter(name => name && (isConstant || /^[A-Z].*[a-z]/.test(name)))
  })
}

const FLAG = /^(is|has|can|should|shows?)[A-Z]|(loading|error|disabled|opened|expanded|selected|active|checked)$/i

/** What a hook hands out together with a function that sets it, and whatever is named like a flag. */
function listStates({ id }) {
  // The pair counts by the name of its second element: [depth, setDepth] gives depth, [first,
  // second] gives nothing. The question marks cover gaps and missing elements.
  if (id.type === 'ArrayPattern') {
    const [state, setter] = id.elements
    return state?.name && /^set[A-Z]/.test(setter?.name ?? '') ? [state.name] : []
  }
  // The local name counts, not the property's: { data: isReady } gives isReady. With a default, as
  // in { isOpen = false }, the name sits on the left of an assignment pattern; a rest element has
  // no value and falls through.
  const names =
    id.type === 'ObjectPattern' ? id.properties.map(({ value }) => value?.name ?? value?.left?.name) : [id.name]
  return names.filter(name => FLAG.test(name ?? ''))
}

const VARIANTS = new Set(['size', 'variant', 'color', 'tone', 'position', 'radius', 'layout', 'danger', 'fullWidth'])
const TEXT_PROPERTIES = new Set(['label', 'placeholder', 'title', 'aria-label', 'description'])

/**
 * size="xs" and size={'xs'} both become size:xs, and a bare `danger` becomes danger. Numbers and
 * computed values yield nothing.
 */
function readVariant({ name, value }) {
  if (!VARIANTS.has(name.name)) return []
  if (value === null) return [name.name]
  const given = value.type === 'JSXExpressionContainer' ? value.expression : value
  return typeof given.value === 'string' ? [`${name.name}:${given.value}`] : []
}

/**
 * Templates, expressions and missing nodes read as "", so callers need no check of their own.
 */
const readText = node => (node?.type === 'Literal' && typeof node.value === 'string' ? node.value : '')

/** Pairs of a file and the route that shows it, as the route tree and the list of settings sections name them. */
function listRoutes({ path, nodes }) {
  // One flat table of the names in a file, without regard to scope: a later definition of the same
  // name replaces an earlier one. Imported names point to their whole import statement.
  const definitions = new Map(
    nodes.flatMap(node => {
      if (node.type === 'VariableDeclarator' && node.init) return [[node.id.name, node.init]]
      if (node.type !== 'ImportDeclaration') return []
      return node.specifiers.map(({ local }) => [local.name, node])
    }),
  )
  /** The file of a component, through names and functions that load it. */
  const findFile = (expression, depth = 0) => {
    // The first import in the order of the source decides. For lazyRouteComponent(loadHarbour,
    // 'Harbour') the search follows loadHarbour to its definition and finds the import inside.
    for (const node of listNodes(expression)) {
      if (node.type === 'ImportExpression' || node.type === 'ImportDeclaration') {
        const { value } = node.source
        // From ui/shell/routes/router.ts, '../copilots/harbour' becomes ui/shell/copilots/harbour.
        // An import of a package ends this branch without a file, and the caller tries its next
        // name.
        return value.startsWith('.') ? posix.join(posix.dirname(path), value) : undefined
      }
      // The limit on depth ends the search where a definition mentions itself or two mention each
      // other.
      const definition = node.type === 'Identifier' && depth < 3 && definitions.get(node.name)
      const file = definition && findFile(definition, depth + 1)
      if (file) return file
    }
  }
  const routes = []
  let parent = ''
  for (const node of nodes) {
    const isRoute = node.type === 'CallExpression' && node.callee.name === 'createRoute'
    // The options of createRoute come by again as a node of their own; `isRoute` is false then, so
    // they are not joined to the parent a second time.
    const record = isRoute ? node.arguments[0] : node
    if (record?.type !== 'ObjectExpression') continue
    const { path: own, component, load, key, page, nested } = readProperties(record)
    if (isRoute && own && component) {
      // The first createRoute with a path and a component becomes the parent of the later ones:
      // after /coast, $place gives /coast/$place. The comparison keeps the parent from being
      // joined to itself as /coast/coast.
      parent ||= readText(own)
      const route = readText(own) === parent ? parent : posix.join(parent, readText(own))
      routes.push([findFile(component), route])
    }
    // A record with `path` and `load` gives its path in full, so no parent is put before it.
    if (own && load) routes.push([findFile(load), readText(own)])
    if (key && page) {
      routes.push([findFile(page), `/settings/${readText(key)}`])
      // Nested pages hang below their section by property name: '/' in the section canal gives
      // /settings/canal/, with the slash at the end kept.
      for (const [name, shown] of Object.entries(nested?.type === 'ObjectExpression' ? readProperties(nested) : {})) {
        routes.push([findFile(shown), posix.join('/settings', readText(key), name)])
      }
    }
  }
  return routes.filter(([file]) => file)
}

/**
 * Bare and quoted keys both become plain names, while the values stay syntax nodes for `readText`
 * or `findFile`.
 */
const readProperties = ({ properties }) =>
  Object.fromEntries(
    properties.flatMap(({ key, value }) => (key ? [[key.name ?? key.value, value]] : [])), // the rest is spread
  )

/** All nodes of a syntax tree, in the order of the source. */
function listNodes(tree, nodes = []) {
  // A node goes in before its children. `findFile` and the choice of the parent route rely on this
  // order, as both take what comes first.
  if (typeof tree.type === 'string') nodes.push(tree)
  for (const child of Object.values(tree)) if (child && typeof child === 'object') listNodes(child, nodes)
  return nodes
}

const withoutEnding = path => path.replace(/\.tsx?$/, '')
