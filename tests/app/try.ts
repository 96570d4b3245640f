// `npm run try`: the program as new people find it, with stand-ins for the services that it asks.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { mapValues } from 'es-toolkit'
import { createEmbeddingSettings } from '../services/embedding-settings'
import { LOGIN_CODE, startHostedService } from '../services/hosted-service'
import { startModelService } from '../services/model-service'
import { startReportService } from '../services/report-service'
import { startSearchService } from '../services/search-service'
import { startSkillsService } from '../services/skills-service'
import { startTranslationService } from '../services/translation-service'
import { launch } from './program'

/** What "parlane/samples" holds, in the place of GitHub. */
const SAMPLE_SKILLS = {
  'skills/tides/SKILL.md': '---\nname: tides\ndescription: Tells when the water is high.\n---\nLook at the moon.',
  'skills/knots/SKILL.md':
    '---\nname: Knots!\ndescription: Can not be installed, as its name is invalid.\n---\nTie it.',
}
const userData = mkdtempSync(join(tmpdir(), 'parlane-try-'))
/** Each with the variable that leads the program to it. */
const services = {
  PARLANE_ORVENNA_ORIGIN: await startModelService(),
  PARLANE_BING_ORIGIN: await startSearchService(),
}
const hosted = await startHostedService()
const translation = await startTranslationService()
const reports = await startReportService(console.log)
const skills = await startSkillsService({ 'parlane/samples': SAMPLE_SKILLS })
skills.marketplace = [
  { name: 'tides', description: 'Tells when the water is high.', source: 'parlane/samples', installs: 1200 },
  {
    name: 'knots',
    description: 'Can not be installed, as its name is invalid.',
    source: 'parlane/samples',
    installs: 3,
  },
]
console.log(
  `A model service answers at ${services.PARLANE_ORVENNA_ORIGIN.origin}. Any key that looks like one will do: or-demo-demo-demo-demo-demo`,
)
// Long files are indexed from the start, so that a model can search them. Three services make pictures.
const apiHost = services.PARLANE_ORVENNA_ORIGIN.origin
const { providers, ...embedding } = createEmbeddingSettings(apiHost)
const settings = {
  ...embedding,
  providers: { ...providers, gemini: { apiHost, apiKey: 'key' } },
  allowReportingAndTracking: true, // so that what would leave can be read here
}
writeFileSync(join(userData, 'config.json'), JSON.stringify({ settings }))
// The built-in skills live at the same address.
hosted.interfere = async path =>
  path.startsWith('/api/builtin_skills') ? { body: await (await fetch(skills.origin + path)).json() } : undefined
console.log(`Every e-mail address can sign in to ParlaneAI: the code is ${LOGIN_CODE}.`)
const program = launch({
  userData,
  args: process.argv.slice(2),
  env: {
    ...mapValues(services, ({ origin }) => origin),
    ...skills.env,
    ...hosted.env,
    ...translation.env,
    ...reports.env,
  },
})
program.process.stdout?.pipe(process.stdout)
program.process.stderr?.pipe(process.stderr)

await program.ended
for (const service of [...Object.values(services), hosted, skills, translation, reports]) await service.close()
rmSync(userData, { recursive: true, force: true, maxRetries: 5 })
process.exit(program.process.exitCode ?? 1)
