// Runs the benchmarks, all or those named, and prints each figure as a ratio to its floor.
import { readdirSync } from 'node:fs'
import type { Ratio } from './ratio'

const folder = new URL('.', import.meta.url)
const wanted = process.argv.slice(2)
/**
 * Only the ending `.ts` is cut off, so a name that still holds a dot is dropped. Without
 * arguments, `wanted` is empty and lets all remaining names through.
 */
const names = readdirSync(folder)
  .map(file => file.replace(/\.ts$/, ''))
  .filter(name => !['run', 'ratio', 'build-page', 'serve-page'].includes(name) && !name.includes('.'))
  .filter(name => !wanted.length || wanted.includes(name))

let above = 0
for (const name of names) {
  const { default: bench } = (await import(new URL(`${name}.ts`, folder).href)) as { default: () => Promise<Ratio[]> }
  for (const { name: figure, ratio, limit, detail } of await bench()) {
    // A ratio equal to its limit is still within it, and a figure without a limit is printed but
    // never counted.
    const over = limit !== undefined && ratio > limit
    if (over) above++
    const aim = limit === undefined ? '' : ` (aim: at most ${limit})${over ? '  ABOVE' : ''}`
    console.log(`${name}: ${figure}: ${ratio.toFixed(2)}${aim}${detail ? `  ${detail}` : ''}`)
  }
}
console.log(above ? `${above} figures above their aim` : 'Every figure within its aim')
// Ends the process even if something is still open, and with code 0 whatever `above` says.
process.exit(0)
