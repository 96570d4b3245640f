// Kills the process that replaces and removes skills at random moments. After the next start each skill must be wholly
// the old or the new one, what people wrote by hand must be there, and nothing else.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { SkillRoot } from '../../src/main/agent/skills/skill-root'
import { SKILL_FILES } from './skill-files'

export default async function soak(rounds: number): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'parlane-soak-skills-'))
  const byHand: string[] = []
  let interrupted = 0
  for (let round = 1; round <= rounds; round++) {
    const notes = join(folder, 'notes')
    if (!existsSync(notes) || existsSync(join(notes, 'source.json'))) {
      rmSync(notes, { recursive: true, force: true })
      mkdirSync(notes)
      writeFileSync(join(notes, 'SKILL.md'), `by hand ${round}`)
      byHand.push(`by hand ${round}`)
    }

    await installAndKill(folder)
    if (readdirSync(folder).some(name => /^\.(tmp|old)-/.test(name))) interrupted++
    await new SkillRoot(folder, true).recover()
    try {
      check(folder, byHand)
    } catch (error) {
      throw new Error(`After kill ${round}, in ${folder}: ${error instanceof Error ? error.message : error}`)
    }
  }
  if (!interrupted) throw new Error(`No kill of ${rounds} came in the middle of a change`)
  console.log(`${interrupted} of ${rounds} kills came in the middle of a change`)
  rmSync(folder, { recursive: true })
}

async function installAndKill(folder: string): Promise<void> {
  const writer = new URL('skill-writer.ts', import.meta.url).pathname
  const child = spawn(process.execPath, ['--import', 'tsx', writer, folder], { stdio: ['ignore', 'pipe', 'inherit'] })
  child.stdout.once('data', () => setTimeout(() => child.kill('SIGKILL'), Math.random() * 50))
  const [, signal] = await once(child, 'close')
  if (signal !== 'SIGKILL') throw new Error('The writer ended by itself')
}

function check(folder: string, byHand: readonly string[]): void {
  const names = readdirSync(folder)
  const rubbish = names.filter(name => !/^(notes|charts|\.kept-notes-\d+)$/.test(name))
  if (rubbish.length) throw new Error(`There is rubbish: ${rubbish}`)

  const read = (name: string, file: string) => readFileSync(join(folder, name, file), 'utf8')
  const texts = names.map(name => read(name, 'SKILL.md'))
  for (const text of byHand) {
    const places = texts.filter(found => found === text).length
    if (places !== 1) throw new Error(`What was written ${text} stands in ${places} places`)
  }
  for (const name of names.filter(name => !texts[names.indexOf(name)]?.startsWith('by hand'))) {
    const versions = new Set(SKILL_FILES.map(file => read(name, file)))
    if (versions.size > 1) throw new Error(`${name} is mixed from the versions ${[...versions]}`)
  }
}
