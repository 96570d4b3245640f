// What the program has to load before people can see anything, as the build has put it together.
import { readdirSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { expect, test } from 'vitest'

/**
 * Both folders hang on the path in the environment: its parent holds the scripts of the main
 * process, and `renderer` beside that parent holds the page.
 */
const main = resolve(process.env.PARLANE_PROGRAM ?? '', '..')
const page = resolve(main, '../renderer')

test('the page starts without what only replies and settings need, and without the catalogue of all models', () => {
  const sources = [...listStartScripts()].flatMap(listSources)
  const packages = new Set(sources.map(source => /.*node_modules\/((?:@[^/]+\/)?[^/]+)/.exec(source)?.[1] ?? ''))
  // Proves that the walk found packages at all, since an empty list would pass the next check too.
  expect([...packages]).toContain('react-dom')
  expect([...packages].filter(name => /^(ai$|@ai-sdk\/|katex$|mermaid$)/.test(name))).toEqual([])
  expect(sources.filter(source => /\/models-dev|\/settings\/(general\/|skills\/|settings-table)/.test(source))).toEqual(
    [],
  )
})

test('a release holds nothing of the pages for developers', () => {
  const maps = readdirSync(join(page, 'assets')).filter(name => name.endsWith('.js.map'))
  // Takes the map of each script in the folder, also of those that load later, whereas the first
  // test follows only what loads at the start.
  const sources = maps.flatMap(name => listSources(`assets/${name.replace('.map', '')}`))
  expect(sources.filter(source => source.includes('/ui/settings/'))).not.toEqual([])
  expect(sources.filter(source => source.includes('/ui/dev/'))).toEqual([])
})

test('the main process and its services start without the packages that ask models', () => {
  const scripts = new Set(readdirSync(main).filter(name => /^(main|service-list)\b.*\.js$/.test(name)))
  const packages = new Set<string>()
  // A set that grows while it is walked hands out the new entries too, and each just once, so
  // scripts that import each other do not keep this going forever.
  for (const script of scripts) {
    const code = readFileSync(join(main, script), 'utf8')
    for (const [, name = ''] of code.matchAll(/^import\b[^"']*["']([^"']+)["']/gm)) {
      if (name.startsWith('./')) scripts.add(name.slice(2))
      else packages.add(name)
    }
  }
  expect([...packages]).toContain('chardet')
  expect([...packages].filter(name => name === 'ai' || /^@(ai-sdk|openrouter)\//.test(name))).toEqual([])
})

/** The scripts that the page names, and all that these import at once. */
function listStartScripts(): Set<string> {
  const html = readFileSync(join(page, 'index.html'), 'utf8')
  const scripts = new Set([...html.matchAll(/(?:src|href)="\.\/(assets\/[^"]+\.js)"/g)].map(([, path = '']) => path))
  for (const script of scripts) {
    const code = readFileSync(join(page, script), 'utf8')
    // Takes `import{a}from"./b.js"` and the bare `import"./b.js"`, but not `import("./b.js")`:
    // what loads on demand is no part of the start.
    for (const [, name] of code.matchAll(/\bimport\s*(?:[\w$*{][^"'()]*\bfrom\s*)?["']\.\/([^"']+\.js)["']/g)) {
      scripts.add(`assets/${name}`)
    }
  }
  return scripts
}

/** A script's map names every file that it was made of; the bundler's own has none. */
function listSources(script: string): string[] {
  if (script.startsWith('assets/rolldown-runtime')) return []
  const { sources }: { sources: string[] } = JSON.parse(readFileSync(join(page, `${script}.map`), 'utf8'))
  return sources
}
