// What the list of skills costs, which is read from the disk whenever it is asked for, and what a key press in its search
// costs when the list is long.
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { discoverSkills } from '../src/main/agent/skills/discover-skills'
import { startProgram } from '../tests/app/program'
import type { Ratio } from './ratio'
import { LONGEST_WORK_MS, measureTyping, median } from './typing'

const SKILLS = 500
const ROUNDS = 40
const SKILLS_ON_PAGE = 200
const TYPING_ROUNDS = 6

export default async function bench(): Promise<Ratio[]> {
  // The listing is synchronous and has ended before the program for the search starts, so the two
  // don't compete for the processor.
  return [measureListing(), ...(await measureSearching())]
}

function measureListing(): Ratio {
  const root = mkdtempSync(join(tmpdir(), 'parlane-bench-skills-'))
  try {
    writeSkills(root, SKILLS)
    // Both readers go over the same folder, 40 times each. The shortest time counts, which leaves
    // out the first runs, when the files may not be in the system's cache yet.
    const [ours, plain] = [discoverSkills, readPlainly].map(read => {
      const times = Array.from({ length: ROUNDS }, () => measure(() => read(root)))
      return Math.min(...times)
    }) as [number, number]
    const detail = `${ours.toFixed(0)} ms to ${plain.toFixed(0)} ms`
    return { name: `listing ${SKILLS} skills, to reading their files`, ratio: ours / plain, limit: 5, detail }
  } finally {
    rmSync(root, { recursive: true })
  }
}

async function measureSearching(): Promise<Ratio[]> {
  const userData = mkdtempSync(join(tmpdir(), 'parlane-bench-skills-'))
  // HOME is the temporary folder as well, so that nothing looked up through it comes from the
  // account that runs the benchmark.
  const program = await startProgram({ userData, env: { HOME: userData } })
  try {
    const { page } = program
    await page.evaluate(() => location.assign('#/about?settings=skills'))
    const field = page.getByRole('textbox', { name: 'Search skills' })
    const type = async () => {
      const works = []
      for (let round = 0; round < TYPING_ROUNDS; round++) works.push(await measureTyping(field, 'task'))
      return { mean: median(works.map(({ mean }) => mean)), longest: median(works.map(({ longest }) => longest)) }
    }
    await type() // Loads what the page needs for drawing.
    // Has to come before `writeSkills`: the floor is the same typing while the list holds none of
    // the 200 skills.
    const floor = await type()
    writeSkills(join(userData, 'skills'), SKILLS_ON_PAGE)
    // With an empty search, no filter can keep the awaited switch out of the list.
    await field.fill('')
    await page.getByRole('button', { name: 'Refresh' }).click()
    // The last skill written, `skill-199`. Being attached is enough, as its row may lie below the
    // visible part.
    await page.getByRole('switch', { name: `skill-${SKILLS_ON_PAGE - 1}` }).waitFor({ state: 'attached' })
    const ours = await type()
    return [
      {
        name: `a key press in the search of ${SKILLS_ON_PAGE} skills, to one of the built-in ones`,
        ratio: ours.mean / floor.mean,
        limit: 1.5,
        detail: `${ours.mean.toFixed(1)} ms to ${floor.mean.toFixed(1)} ms of work`,
      },
      {
        name: `the longest work for one key press there, of ${LONGEST_WORK_MS} ms`,
        ratio: ours.longest / LONGEST_WORK_MS,
        limit: 1,
        detail: `${ours.longest.toFixed(1)} ms`,
      },
    ]
  } finally {
    // The program goes first, since it could still write to the folder that is removed next.
    await program.stop()
    rmSync(userData, { recursive: true, force: true, maxRetries: 5 })
  }
}

/**
 * Every description contains "task", the word that the search benchmark types. The body of each
 * SKILL.md is 200 lines of 27 characters, so about 5.4 kB.
 */
function writeSkills(root: string, count: number): void {
  for (let index = 0; index < count; index++) {
    const folder = join(root, `skill-${index}`)
    mkdirSync(folder, { recursive: true })
    const fields = `name: skill-${index}\ndescription: Helps with task ${index}, whenever somebody asks for it.\nlicense: MIT`
    writeFileSync(join(folder, 'SKILL.md'), `---\n${fields}\n---\n\n${'Do this, and then do that.\n'.repeat(200)}`)
    writeFileSync(join(folder, 'source.json'), JSON.stringify({ type: 'github', repo: 'ann/skills' }, null, 2))
  }
}

/**
 * The floor of the listing: it reads the same two files of each skill but parses nothing.
 */
function readPlainly(root: string): void {
  for (const name of readdirSync(root))
    for (const file of ['SKILL.md', 'source.json']) readFileSync(join(root, name, file), 'utf8')
}

/**
 * For synchronous work only; of a promise it would time no more than the making.
 */
function measure(work: () => void): number {
  const start = performance.now()
  work()
  return performance.now() - start
}
