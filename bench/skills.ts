// What the list of skills costs, which is read from the disk whenever it is asked for.
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { discoverSkills } from '../src/main/skills/discover-skills'
import type { Ratio } from './ratio'

const SKILLS = 500
const ROUNDS = 40

export default async function bench(): Promise<Ratio[]> {
  const root = mkdtempSync(join(tmpdir(), 'parlane-bench-skills-'))
  try {
    for (let index = 0; index < SKILLS; index++) {
      const folder = join(root, `skill-${index}`)
      mkdirSync(folder)
      const fields = `name: skill-${index}\ndescription: Helps with task ${index}, whenever somebody asks for it.\nlicense: MIT`
      writeFileSync(join(folder, 'SKILL.md'), `---\n${fields}\n---\n\n${'Do this, and then do that.\n'.repeat(200)}`)
      writeFileSync(join(folder, 'source.json'), JSON.stringify({ type: 'github', repo: 'ann/skills' }, null, 2))
    }
    const [ours, plain] = [discoverSkills, readPlainly].map(read => {
      const times = Array.from({ length: ROUNDS }, () => measure(() => read(root)))
      return Math.min(...times)
    }) as [number, number]
    const detail = `${ours.toFixed(0)} ms to ${plain.toFixed(0)} ms`
    return [{ name: `listing ${SKILLS} skills, to reading their files`, ratio: ours / plain, limit: 5, detail }]
  } finally {
    rmSync(root, { recursive: true })
  }
}

function readPlainly(root: string): void {
  for (const name of readdirSync(root))
    for (const file of ['SKILL.md', 'source.json']) readFileSync(join(root, name, file), 'utf8')
}

function measure(work: () => void): number {
  const start = performance.now()
  work()
  return performance.now() - start
}
