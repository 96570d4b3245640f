// `npm run try`: the program with a fresh profile, a model service on this machine and a chat in work mode, in which
// messages can wait while a reply is being written.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright'
import { startModelService } from '../services/model-service'
import { browserWithPort, freePort, launch, PAGE_READY } from './program'
import { storeChats, WORK_MODE } from './stored-chats'

const userData = mkdtempSync(join(tmpdir(), 'parlane-try-'))
const service = await startModelService()
console.log(
  `A model service answers at ${service.origin}. Any key that looks like one will do: or-demo-demo-demo-demo-demo`,
)
const port = await freePort()
const program = launch({
  userData,
  args: process.argv.slice(2),
  env: { PARLANE_ORVENNA_ORIGIN: service.origin, PARLANE_BROWSER: browserWithPort(userData, port) },
})
program.process.stdout?.pipe(process.stdout)
program.process.stderr?.pipe(process.stderr)

await program.output(PAGE_READY)
const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
const page = browser.contexts()[0]?.pages()[0]
if (page) await storeChats(page, [{ name: 'Work mode', settings: WORK_MODE }])
await browser.close() // Only leaves it.

await program.ended
await service.close()
rmSync(userData, { recursive: true, force: true, maxRetries: 5 })
process.exit(program.process.exitCode ?? 1)
