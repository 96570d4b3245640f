// Installs two skills over and over, and removes one of them again, until it is killed.
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { SkillRoot } from '../../src/main/agent/skills/skill-root'
import { SKILL_FILES } from './skill-files'

const root = new SkillRoot(process.argv[2] ?? '', true)

const install = (name: string, version: number) =>
  root.install(async folder => {
    for (const file of SKILL_FILES) await writeFile(join(folder, file), `${version}`)
    return name
  })

console.log('begins')
for (let version = 1; ; version++) {
  await Promise.all([install('notes', version), install('charts', version)])
  await root.delete('charts')
}
