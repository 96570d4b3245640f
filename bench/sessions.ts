// What the session service adds to the storage below it, with a chat of 20 MB in a list of 5,000.
import { openModulePage } from '../tests/app/module-page'
import type { Ratio } from './ratio'

const names: Record<string, string> = {
  open: 'opening a chat of 20 MB, to reading its record',
  write: 'one more message in it, to writing its record',
  create: 'a new chat in the middle of 5,000, to writing its two records',
}

export default async function bench(): Promise<Ratio[]> {
  const { page, close } = await openModulePage('bench/sessions.page.ts')
  try {
    await page.waitForFunction('globalThis.measure')
    const figures = (await page.evaluate('measure()')) as Record<string, [ours: number, floor: number][]>
    return Object.entries(figures).map(([name, times]) => {
      // The shortest times are those that nothing else on the machine has disturbed.
      const [ours, floor] = [Math.min(...times.map(([time]) => time)), Math.min(...times.map(([, time]) => time))]
      return {
        name: names[name] ?? name,
        ratio: ours / floor,
        limit: 1.5,
        detail: `${ours.toFixed(1)} ms to ${floor.toFixed(1)} ms`,
      }
    })
  } finally {
    await close()
  }
}
