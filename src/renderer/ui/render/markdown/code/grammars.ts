/*
 * Maps the names of languages to functions that import their Shiki grammars. The table is written
 * as rows of names for easy editing and is turned once, on loading, into a map with one entry for
 * each name. A lookup only returns the import function; the highlight worker calls it and loads
 * the result into its highlighter. So a grammar is fetched when a language is first used, not at
 * the start.
 */
import type { LanguageRegistration } from 'shiki/core'

/**
 * A function rather than a promise, as a promise would mean that the import had already begun. The
 * module gives a list because a grammar can bring along others that it embeds; the worker loads
 * the whole list and takes the last one's name as the language itself.
 */
type Grammar = () => Promise<{ default: LanguageRegistration[] }>

/** The languages that are coloured, each by the names that people and models give it. Any other code stays plain. */
const grammars: [names: string, load: Grammar][] = [
  ['bash sh shell zsh console shellscript', () => import('shiki/langs/bash.mjs')],
  ['c h', () => import('shiki/langs/c.mjs')],
  ['cpp cc cxx hpp', () => import('shiki/langs/cpp.mjs')],
  ['csharp cs', () => import('shiki/langs/csharp.mjs')],
  ['css', () => import('shiki/langs/css.mjs')],
  ['csv', () => import('shiki/langs/csv.mjs')],
  ['dart', () => import('shiki/langs/dart.mjs')],
  ['diff patch', () => import('shiki/langs/diff.mjs')],
  ['docker dockerfile', () => import('shiki/langs/docker.mjs')],
  ['elixir ex exs', () => import('shiki/langs/elixir.mjs')],
  ['go golang', () => import('shiki/langs/go.mjs')],
  ['graphql gql', () => import('shiki/langs/graphql.mjs')],
  ['groovy gradle', () => import('shiki/langs/groovy.mjs')],
  ['haskell hs', () => import('shiki/langs/haskell.mjs')],
  ['hcl terraform tf', () => import('shiki/langs/hcl.mjs')],
  ['html htm', () => import('shiki/langs/html.mjs')],
  ['ini conf cfg properties env dotenv', () => import('shiki/langs/ini.mjs')],
  ['java', () => import('shiki/langs/java.mjs')],
  ['javascript js mjs cjs node', () => import('shiki/langs/javascript.mjs')],
  ['json jsonl', () => import('shiki/langs/json.mjs')],
  ['jsonc json5', () => import('shiki/langs/jsonc.mjs')],
  ['jsx', () => import('shiki/langs/jsx.mjs')],
  ['julia jl', () => import('shiki/langs/julia.mjs')],
  ['kotlin kt kts', () => import('shiki/langs/kotlin.mjs')],
  ['latex tex', () => import('shiki/langs/latex.mjs')],
  ['less', () => import('shiki/langs/less.mjs')],
  ['lua', () => import('shiki/langs/lua.mjs')],
  ['makefile make', () => import('shiki/langs/makefile.mjs')],
  ['markdown md', () => import('shiki/langs/markdown.mjs')],
  ['matlab octave', () => import('shiki/langs/matlab.mjs')],
  ['nginx', () => import('shiki/langs/nginx.mjs')],
  ['objective objc', () => import('shiki/langs/objective-c.mjs')],
  ['perl pl', () => import('shiki/langs/perl.mjs')],
  ['php', () => import('shiki/langs/php.mjs')],
  ['powershell ps1 pwsh ps', () => import('shiki/langs/powershell.mjs')],
  ['protobuf proto', () => import('shiki/langs/proto.mjs')],
  ['python py python3', () => import('shiki/langs/python.mjs')],
  ['r', () => import('shiki/langs/r.mjs')],
  ['ruby rb', () => import('shiki/langs/ruby.mjs')],
  ['rust rs', () => import('shiki/langs/rust.mjs')],
  ['sass', () => import('shiki/langs/sass.mjs')],
  ['scala', () => import('shiki/langs/scala.mjs')],
  ['scss', () => import('shiki/langs/scss.mjs')],
  ['solidity sol', () => import('shiki/langs/solidity.mjs')],
  ['sql mysql postgresql postgres sqlite plsql tsql', () => import('shiki/langs/sql.mjs')],
  ['svelte', () => import('shiki/langs/svelte.mjs')],
  ['swift', () => import('shiki/langs/swift.mjs')],
  ['toml', () => import('shiki/langs/toml.mjs')],
  ['tsx', () => import('shiki/langs/tsx.mjs')],
  ['typescript ts mts cts', () => import('shiki/langs/typescript.mjs')],
  ['vb vbnet vba', () => import('shiki/langs/vb.mjs')],
  ['vue', () => import('shiki/langs/vue.mjs')],
  ['xml svg xsl', () => import('shiki/langs/xml.mjs')],
  ['yaml yml', () => import('shiki/langs/yaml.mjs')],
  ['zig', () => import('shiki/langs/zig.mjs')],
]

/**
 * The row "c h" becomes two entries, c and h, that share one import function. Names must be parted
 * by exactly one space and written in lower case, or findGrammar won't find them. If two rows had
 * the same name, the later one would win.
 */
const byName = new Map(grammars.flatMap(([names, load]) => names.split(' ').map(name => [name, load] as const)))

/**
 * "JS" is looked up as "js". A name that isn't in the table, such as "text", gives undefined, and
 * the worker then replies without markup. CodeRenderer cuts names at the first character that
 * isn't a letter, digit or underscore, so "objective-c" arrives here as "objective", the name its
 * row has.
 */
export function findGrammar(language: string): Grammar | undefined {
  return byName.get(language.toLowerCase())
}
