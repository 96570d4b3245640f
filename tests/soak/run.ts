// Runs the long endurance tests, all or those named: `npm run soak -- store 500`.
import { readdirSync } from 'node:fs'

const folder = new URL('.', import.meta.url)
const wanted = process.argv.slice(2).filter(argument => !/^\d+$/.test(argument))
const rounds = Number(process.argv.slice(2).find(argument => /^\d+$/.test(argument)) ?? 100)
const names = readdirSync(folder)
  .filter(file => file.endsWith('.soak.ts'))
  .map(file => file.replace('.soak.ts', ''))
  .filter(name => !wanted.length || wanted.includes(name))

for (const name of names) {
  const started = Date.now()
  const { default: soak } = (await import(new URL(`${name}.soak.ts`, folder).href)) as {
    default: (rounds: number) => Promise<void>
  }
  await soak(rounds)
  console.log(`${name}: ${rounds} rounds held, ${((Date.now() - started) / 1000).toFixed(0)} s`)
}
process.exit(0)
