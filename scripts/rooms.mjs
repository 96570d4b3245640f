// Which room may import which. `npm run check` holds every import of the program against these tables, and wherever
// rooms lie side by side, also where no table names them, it refuses a circle: of two neighbours only one knows the other.
import { readdirSync, readFileSync, statSync } from 'node:fs'
import { builtinModules } from 'node:module'
import { dirname, join, relative, sep } from 'node:path'

/** In each list a room imports only from those before it; rooms that share no list know nothing of each other. */
export const orders = {
  src: [
    ['shared', 'main'],
    ['shared', 'bridge', 'renderer'],
  ],
  'src/renderer': [
    [
      'locales', // texts, which every room may need
      'core', // pure functions: no screen, no input or output
      'content', // texts and data that ship with the program
      'platform',
      'models',
      'engine',
      'agent',
      'dev', // switches for developers; their pages are `ui/dev`
      'ui',
      'application',
      'main',
    ],
  ],
  'src/renderer/engine': [
    [
      'running',
      'sessions',
      'tokens',
      'attachments',
      'context',
      'compaction',
      'actions',
      'conversation',
      'replies',
      'sending',
      'queue',
      'follow-ups',
      'pictures',
    ],
  ],
  'src/renderer/ui': [['test-ids', 'styles', 'render', 'chat', 'settings', 'dev', 'shell']],
  'src/renderer/ui/chat': [['export', 'artifacts', 'report', 'message', 'conversation', 'input', 'page', 'home']],
}

/** Where each room has a line in `docs/README.md` that says what it is for. */
const described = [
  'src/main',
  'src/main/desktop',
  'src/main/agent',
  'src/main/documents',
  'src/renderer/platform',
  'src/renderer/engine',
  'src/renderer/engine/replies',
  'src/renderer/agent',
  'src/renderer/ui/chat',
]

/** Packages that only some rooms may use. */
export const packages = [
  {
    names: [
      '@anthropic-ai/sandbox-runtime',
      '@jellybrick/dbus-next',
      '@napi-rs/keyring',
      '@vscode/ripgrep',
      'chardet',
      'libsql',
      'open',
      'undici',
      'ws',
      'x11',
      'yaml',
      ...builtinModules,
    ],
    rooms: ['src/main'],
  },
  { names: ['pdfjs-dist'], rooms: ['src/main', 'src/shared/files', 'src/renderer/platform/attachments'] },
  {
    names: ['react', 'react-dom', '@mantine/core', '@mantine/hooks'],
    rooms: ['locales', 'platform', 'models', 'engine', 'agent', 'ui', 'application', 'main'].map(
      room => `src/renderer/${room}`,
    ),
  },
]

/** What is wrong with the imports of one file, in words. `path` is relative to the project. */
export function findForbiddenImports(path, text) {
  return listImports(text)
    .map(name => (name.startsWith('.') ? judgePath(path, join(dirname(path), name)) : judgePackage(path, name)))
    .filter(problem => problem !== undefined)
}

const listImports = text =>
  [...text.matchAll(/^(?:import|export|\})[^'"\n]*['"]([^'"\n]+)['"]|\bimport\(\s*['"]([^'"\n]+)['"]/gm)].map(
    ([, named, loaded]) => named ?? loaded,
  )

/**
 * Whoever takes a service out of `rendererApplication` knows the room that declares it there, as if by an import. Takes
 * and gives pairs: of path and text, and of paths.
 */
export function listServiceUses(files) {
  const owners = new Map(
    files.flatMap(([path, text]) => {
      const [, members = ''] = /^ *(?:export )?interface RendererApplication \{\n([^}]*)/m.exec(text) ?? []
      return [...members.matchAll(/^ +(\w+)\??[:(]/gm)].map(([, name]) => [name, path])
    }),
  )
  return files.flatMap(([path, text]) => {
    const taken = [...text.matchAll(/\{([^{}]*)\} = rendererApplication$|\brendererApplication\.(\w+)/gm)]
    const names = taken.flatMap(([, list, name]) =>
      name ? [name] : list.split(',').map(part => part.split(':')[0].trim()),
    )
    return [...new Set(names)].flatMap(name => (owners.has(name) ? [[path, owners.get(name)]] : []))
  })
}

/**
 * Neighbours that lead back to each other, with an import for each step. Takes pairs of paths. Circles of mere files are
 * the linter's, which lets those of types be.
 */
export function findCircles(imports) {
  const neighbours = new Map()
  for (const [from, to] of imports) {
    const [here, there] = [from, to].map(path => path.replace(/\.tsx?$/, '').split(sep))
    const depth = here.findIndex((name, index) => name !== there[index] || index === here.length - 1)
    const [room, other] = [here, there].map(path => path.slice(0, depth + 1).join('/') + (path[depth + 1] ? '/' : ''))
    if (room === other) continue
    const known = neighbours.get(room) ?? new Map()
    neighbours.set(room, known.set(other, `${from} imports ${to}`))
  }
  const circles = new Map()
  for (const room of neighbours.keys()) {
    const way = room.endsWith('/') && findWayBack(neighbours, room)
    if (!way) continue
    const rooms = way.map(([name]) => name).toSorted()
    const examples = way.map(([, example]) => example)
    if (!circles.has(rooms.join())) circles.set(rooms.join(), examples)
  }
  return [...circles.values()]
}

/** The shortest: pairs of a room and the import that leads there. */
function findWayBack(neighbours, start) {
  const ways = [[[start]]]
  const seen = new Set()
  for (const way of ways) {
    for (const [next, example] of neighbours.get(way.at(-1)[0]) ?? []) {
      if (next === start) return [...way.slice(1), [start, example]]
      if (!seen.has(next)) ways.push([...way, [next, example]])
      seen.add(next)
    }
  }
}

function judgePath(from, to) {
  for (const [folder, lists] of Object.entries(orders)) {
    const [importer, imported] = [roomIn(folder, from), roomIn(folder, to)]
    if (!importer || !imported || importer === imported) continue
    const isAllowed = lists.some(list => list.includes(imported) && list.indexOf(imported) < list.indexOf(importer))
    if (!isAllowed) return `${folder}/${importer} imports nothing of ${folder}/${imported}`
  }
}

function judgePackage(from, name) {
  const [first, second] = name.replace(/^node:/, '').split('/')
  const wanted = name.startsWith('@') ? `${first}/${second}` : first
  const owner = packages.find(({ names }) => names.includes(wanted))
  if (owner && !owner.rooms.some(room => `${from}/`.startsWith(`${room}/`))) return `"${name}" is not for this room`
}

/** The folder or file right below a folder in which a path lies, or undefined when it lies elsewhere. */
function roomIn(folder, path) {
  const [room] = relative(folder, path).split(sep)
  return room === '..' ? undefined : room.replace(/\.tsx?$/, '')
}

/** The folders that a document explains in a tree: each line a name with a slash behind it, and what it is for. */
export function listDescribedRooms(text) {
  const above = []
  return [...text.matchAll(/^( *)([\w/-]+)\/ *(.*)$/gm)].flatMap(([, indent, name, purpose]) => {
    while (above.length && above.at(-1).indent >= indent.length) above.pop()
    above.push({ indent: indent.length, name })
    return purpose ? [above.map(room => room.name).join('/')] : []
  })
}

function findRoomsWithoutLine() {
  const known = new Set(listDescribedRooms(readFileSync('docs/README.md', 'utf8')))
  return described
    .flatMap(folder => readdirSync(folder).map(name => `${folder}/${name}`))
    .filter(path => statSync(path).isDirectory() && !known.has(path))
    .map(path => `${path} has no line in docs/README.md that says what it is for`)
}

/** Tests may take what they need from anywhere. */
const isProgram = name => /\.(ts|tsx|mts)$/.test(name) && !/\.(test|browser)\.tsx?$/.test(name)

function listFiles(folder) {
  return readdirSync(folder).flatMap(name => {
    const path = join(folder, name)
    if (statSync(path).isDirectory()) return listFiles(path)
    return isProgram(name) ? [path] : []
  })
}

/** Prints what is wrong; true when all is well. */
export function checkRooms() {
  const files = listFiles('src').map(path => [path, readFileSync(path, 'utf8')])
  const services = listServiceUses(files)
  const problems = [
    ...files.flatMap(([path, text]) => findForbiddenImports(path, text).map(problem => `${path}: ${problem}`)),
    ...services.flatMap(([from, to]) => {
      const problem = judgePath(from, to)
      return problem ? [`${from}: ${problem}, nor by way of rendererApplication`] : []
    }),
  ]
  const imports = files.flatMap(([path, text]) =>
    listImports(text).flatMap(name => (name.startsWith('.') ? [[path, join(dirname(path), name)]] : [])),
  )
  const circles = findCircles([...imports, ...services]).map(steps => `A circle of rooms:\n  ${steps.join('\n  ')}`)
  const nameless = findRoomsWithoutLine()
  for (const problem of [...problems, ...circles, ...nameless]) console.error(problem)
  if (problems.length) console.error('The order of the rooms stands in scripts/rooms.mjs.')
  return problems.length + circles.length + nameless.length === 0
}
