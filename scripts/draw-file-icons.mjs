// Draws the pictures of file kinds and writes them into the program: `node scripts/draw-file-icons.mjs`. They are kept as
// finished images, since lists show many of them at once. To add one or to change its look, edit the table and run this.
import { readFileSync, writeFileSync } from 'node:fs'
import { chromium } from 'playwright'
import { findChromium } from './chromium.mjs'

/**
 * Side of the picture in pixels. The paths below are drawn in the same unit and the SVG has no
 * viewBox, so a larger number adds empty margin and does not enlarge the drawing.
 */
const SIZE = 48
const FONT = 'node_modules/@fontsource-variable/inter/files/inter-latin-wght-normal.woff2'
const TARGET = 'src/renderer/ui/render/icons/file-type-icons.ts'

/** Letters as large as the sheet allows: they are still to be read at a third of the size. */
const letters = text => {
  // The index is the number of letters: "C" gets 24 and a baseline at 36.736, "PDF" gets 15.5 and
  // 33.642, so smaller text sits higher. Four letters find no size here and would give NaN.
  const size = [0, 24, 21, 15.5][text.length]
  return `<text x="24" y="${28 + size * 0.364}" font-size="${size}">${text}</text>`
}
const lines = path => `<path d="${path}"/>`

/**
 * Each row holds a name, the colour of the sheet and the sign on it. The name becomes an exported
 * constant, `md` giving `mdIcon`, so it must be a valid identifier, and a new name breaks whoever
 * imports the old one.
 */
const icons = [
  ['md', '#64748b', lines('M13 35V23l5.5 6.5L24 23v12M32 22v12m-4.5-4.5L32 34.5l4.5-5')],
  ['html', '#d8532a', lines('M19 21l-7 7.5 7 7.5M29 21l7 7.5-7 7.5')],
  ['docx', '#2b66c4', lines('M14 20h14M14 28h20M14 36h13')],
  ['pdf', '#cf3636', letters('PDF')],
  ['xlsx', '#1f8349', lines('M13 19h22v19H13zM13 28.5h22M22 19v19')],
  ['ppt', '#cb5a1e', lines('M13 37h22M17 31v-5M24 31V20M31 31v-8')],
  ['csv', '#2a8f7b', lines('M14 20h5M25 20h9M14 28h5M25 28h9M14 36h5M25 36h9')],
  ['ts', '#2d6fb5', letters('TS')],
  ['js', '#a97f06', letters('JS')],
  ['json', '#6b5aa8', lines('M20 19c-6 0-2 9.5-7 9.5 5 0 1 9.5 7 9.5M28 19c6 0 2 9.5 7 9.5-5 0-1 9.5-7 9.5')],
  ['css', '#8a45b5', letters('#')],
  ['python', '#35709f', letters('Py')],
  ['java', '#b4552d', letters('Ja')],
  ['c', '#5271a0', letters('C')],
  ['cpp', '#3f66a8', letters('C++')],
  ['php', '#6a6fb0', letters('php')],
  ['go', '#13849c', letters('Go')],
  ['swift', '#d4512f', letters('Sw')],
  ['ruby', '#b02c3a', letters('Rb')],
  ['cSharp', '#7a3f9e', letters('C#')],
  ['rust', '#8c4a2f', letters('Rs')],
  ['shell', '#5b6b7b', lines('M13 22l7 6.5-7 6.5M24 36h11')],
  ['xml', '#3f7f5f', lines('M17 22l-5.5 6.5 5.5 6.5M31 22l5.5 6.5-5.5 6.5M26.5 20l-5 17')],
]

const sheet = 'M13 2h17l12 12v25a7 7 0 0 1-7 7H13a7 7 0 0 1-7-7V9a7 7 0 0 1 7-7z'
/**
 * The font goes into the page as base64, so the page has no file to load. Signs inherit white
 * strokes from their group; letters are filled instead, and `stroke="none"` keeps that outline
 * from thickening them.
 */
const draw = (color, sign) => `
  <style>
    @font-face { font-family: Inter; font-weight: 100 900; src: url(data:font/woff2;base64,${readFileSync(FONT, 'base64')}) }
    body { margin: 0 }
    text { fill: #fff; font-family: Inter; font-weight: 750; text-anchor: middle; letter-spacing: -0.02em }
    path[stroke] { fill: none }
  </style>
  <svg width="${SIZE}" height="${SIZE}" style="display: block">
    <path d="${sheet}" fill="${color}"/>
    <path d="M30 2l12 12h-7a5 5 0 0 1-5-5z" fill="#fff" fill-opacity="0.45"/>
    <g fill="none" stroke="#fff" stroke-width="3.4" stroke-linecap="round" stroke-linejoin="round">${sign.replace('<text', '<text stroke="none"')}</g>
  </svg>`

const browser = await chromium.launch({ executablePath: findChromium() })
const page = await browser.newPage({ viewport: { width: SIZE, height: SIZE } })
const constants = []
for (const [name, color, sign] of icons) {
  await page.setContent(draw(color, sign))
  // A picture taken before the font is ready could show the letters in a substitute.
  await page.evaluate(() => document.fonts.ready)
  // Leaves what lies outside the sheet transparent, where the page would otherwise be white.
  const picture = await page.screenshot({ omitBackground: true })
  constants.push(`export const ${name}Icon =\n  'data:image/png;base64,${picture.toString('base64')}'\n`)
}
await browser.close()
// Written once, after the last picture: a failure on the way leaves the old icons whole.
writeFileSync(
  TARGET,
  `// Drawn by \`scripts/draw-file-icons.mjs\`: change the pictures there.\n\n${constants.join('')}`,
)
