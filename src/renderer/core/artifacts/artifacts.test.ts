/*
 * Follows the files of a page from the reference to the finished text: which references name a
 * file beside the page, which path they lead to, and what inlineSandboxHtmlAssets puts in their
 * place. The files come from a table in memory through the reader that is handed over, so no disk
 * is involved.
 */
import { expect, test } from 'vitest'
import { isLocalAssetRef, resolveAssetPath } from './asset-paths'
import { inlineSandboxHtmlAssets } from './inline-assets'

// A leading slash means the page's own folder, so "/css/s.css" ends up in /box/site/css. A
// backslash in the page's path decides the separator for the whole result, even where the
// reference is written with "/".
test.each([
  ['/box/site/index.html', '../lib/a.css', '/box/lib/a.css'],
  ['/box/site/index.html', ' /css/s.css?v=2#a', '/box/site/css/s.css'],
  ['C:\\box\\index.html', 'img/p.png', 'C:\\box\\img\\p.png'],
  ['index.html', './a.js', 'a.js'],
])('on the page %s the file %s is %s', (page, reference, path) => {
  expect(resolveAssetPath(page, reference)).toBe(path)
})

test.each(['https://a.example/x.js', 'data:text/css,', '//cdn.example/x.js', '#top', '  ', 'JavaScript:x'])(
  '%j is no file beside the page',
  reference => expect(isLocalAssetRef(reference)).toBe(false),
)

/**
 * Several contents are traps. "$&" would turn into the matched text if a script were used as a
 * replacement string, and .env and notes.txt do exist, so their rows show a refusal and not a
 * missing file. From deep.css, "../pic.png" leads to /site/pic.png, while "pic.png" would be
 * /site/css/pic.png, which isn't here.
 */
const files: Record<string, string> = {
  '/site/js/a.js': 'const a = "<img src=\'pic.png\'></script>$&"',
  '/site/js/page.js': 'const page = "<!-- <script>"',
  '/site/style.css': 'a{}</style>',
  '/site/css/deep.css': '@font-face{src:url("../f.woff2?#x")}b{background:URL(../pic.png)}i{background:url(pic.png)}',
  '/site/f.woff2': 'FONT',
  '/site/pic.png': 'PNG',
  '/site/.env': 'KEY=1',
  '/site/notes.txt': 'secret',
}
/**
 * A missing file is reported as a result and not thrown. btoa accepts only characters up to
 * U+00FF, so the contents above have to stay within that range.
 */
const inline = (html: string) =>
  inlineSandboxHtmlAssets(html, '/site/index.html', async path =>
    files[path] === undefined ? { success: false } : { success: true, base64: btoa(files[path]) },
  )
const png = `data:image/png;base64,${btoa('PNG')}`

// A row whose last value is undefined expects the page unchanged, through the default of the
// parameter below. The deferred script becomes a data address because browsers ignore "defer" on a
// classic script without a source.
test.each([
  [
    'a script, which can neither end itself nor be changed later',
    '<script type="module" src="/js/a.js">old</script>',
    '<script type="module">\nconst a = "<img src=\'pic.png\'><\\/script>$&"\n</script>',
  ],
  [
    'a script that waits for the page',
    "<script defer src='js/a.js'></script>",
    `<script defer src="data:text/javascript;base64,${btoa(files['/site/js/a.js'] ?? '')}"></script>`,
  ],
  [
    'a script that holds the beginning of a page, which would swallow the rest of this one',
    '<script src="js/page.js"></script>',
    `<script src="data:text/javascript;base64,${btoa(files['/site/js/page.js'] ?? '')}"></script>`,
  ],
  [
    'what stands behind a script that is only spoken of',
    '<!-- A <script> --><title>The <script></title><textarea><style></textarea><!--><img src="pic.png">',
    `<!-- A <script> --><title>The <script></title><textarea><style></textarea><!--><img src="${png}">`,
  ],
  ['a comment', '<!-- <img src="pic.png"> --!>', undefined],
  ['a style sheet', '<LINK rel="stylesheet" href="./style.css">', '<style>\na{}<\\/style>\n</style>'],
  [
    'the pictures and fonts of a style sheet, which lie beside that',
    '<link href="css/deep.css" rel="stylesheet">',
    `<style>\n@font-face{src:url("data:font/woff2;base64,${btoa('FONT')}")}b{background:url("${png}")}i{background:url(pic.png)}\n</style>`,
  ],
  [
    'the pictures of its own styles',
    `<style media="print">a{background:url('pic.png'),url(#a),url(notes.txt)}</style>`,
    `<style media="print">a{background:url("${png}"),url(#a),url(notes.txt)}</style>`,
  ],
  ['a picture', `<img alt='a' src="pic.png" />`, `<img alt='a' src="${png}" />`],
  ['an icon', '<link rel="icon" href="pic.png">', undefined],
  ['what lies elsewhere', '<script src="https://a.example/a.js"></script>', undefined],
  ['what is missing', '<img src="gone.png">', undefined],
  ['secrets in the place of a script', '<script src=".env"></script><img src="notes.txt">', undefined],
  ['text within a script', '<script>const b = \'<img src="pic.png">\'</script>', undefined],
  ['a script without an end', '<script src="js/a.js"> <img src="pic.png">', undefined],
  ['another attribute', '<img data-src="pic.png">', undefined],
])('a page takes along %s', async (_, html, expected = html) => {
  // The "$1" in front would be lost if the page's text were ever taken for a replacement pattern.
  expect(await inline(`<p>$1</p>${html}<p>`)).toBe(`<p>$1</p>${expected}<p>`)
})

// Beginnings that are never finished are the worst case for a search that runs to the end of the
// page from each of them: the time would grow with the square of the length.
test.each(['<script src="a.js">', '<!--', '<!-- -->', '<script src="', '<img src=\'"', '<link ', '<style>url('])(
  'a page of a million times %j is read in a moment',
  async beginning => {
    // The count is chosen so that each page has about a million characters: a beginning of four is
    // repeated 250,000 times. repeat drops the fraction where the division leaves one.
    const html = beginning.repeat(1_000_000 / beginning.length)
    const start = performance.now()
    // Nothing may change here: "a.js" would be /site/a.js, and the table has only /site/js/a.js.
    expect(await inline(html)).toBe(html)
    expect(performance.now() - start).toBeLessThan(3000)
  },
)
