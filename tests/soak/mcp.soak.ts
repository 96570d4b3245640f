// Switches servers on and off, edits, kills and stops them in the real window, without waiting for one before the next,
// and loads the page anew in between. In the end exactly the enabled ones must run, and after quitting none.
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright'
import type { MCPServerConfig } from '../../src/shared/settings/settings'
import { until } from '../app/desktop'
import { buildPageScript } from '../app/page-script'
import { startProgram } from '../app/program'
import type { SoakPage } from './mcp.page'
import { checkThatNoneIsLeft, listServers, MARK, SERVER } from './mcp-processes'

declare const mcpController: SoakPage['mcpController']

const ACTIONS = ['switch on', 'switch off', 'edit', 'kill', 'hang', 'load the page anew'] as const
type Action = (typeof ACTIONS)[number]

interface Server {
  name: string
  temper: string
  isEnabled: boolean
  /** Changes with every edit. */
  version: number
  /** Killed or stopped behind the program's back, and not started since. */
  isBroken: boolean
}

export default async function soak(rounds: number): Promise<void> {
  const servers = ['plain', 'slow', 'forks', 'stays', 'other', 'slow'].map((temper, index) => {
    return { name: `${temper}-${index}`, temper, isEnabled: false, version: 0, isBroken: false }
  })
  const program = await startProgram()
  // The page's own controller can't be reached from outside, so the page gets a second one over the same bridge.
  const script = await buildPageScript('tests/soak/mcp.page.ts')
  const counts = new Map<Action, number>()
  try {
    await program.page.evaluate(script)
    for (let round = 0; round < rounds; round++) {
      const action = round % 20 === 19 ? 'load the page anew' : (ACTIONS[random(ACTIONS.length - 1)] ?? 'edit')
      const server = servers[random(servers.length)]
      if (action === 'load the page anew') {
        await program.page.reload()
        await program.page.evaluate(script)
        await program.page.evaluate(configs => void mcpController.bootstrap(configs), servers.map(toConfig))
        for (const each of servers) each.isBroken = false
      } else if (server) await act(program.page, action, server)
      counts.set(action, (counts.get(action) ?? 0) + 1)
      await wait(random(300))
    }
    // What people do when they see that a server has ended, or doesn't answer.
    for (const server of servers.filter(({ isBroken, isEnabled }) => isBroken && isEnabled)) {
      await act(program.page, 'switch on', server)
    }
    await checkThatOnlyEnabledRun(program.page, servers)
  } finally {
    await program.stop()
  }
  checkThatNoneIsLeft()
  console.log([...counts].map(([action, count]) => `${action}: ${count}`).join(', '))
}

const random = (limit: number) => Math.floor(Math.random() * limit)

const toConfig = ({ name, temper, isEnabled, version }: Server): MCPServerConfig => ({
  id: name,
  name,
  enabled: isEnabled,
  protocolMode: version % 2 ? 'auto' : 'legacy',
  transport: {
    type: 'stdio',
    command: 'bash',
    args: ['-c', SERVER, `${name}.${version}`],
    env: { TEMPER: temper, MARK },
  },
})

/** Nobody waits for the program to do it. */
async function act(page: Page, action: Action, server: Server): Promise<void> {
  switch (action) {
    case 'switch on':
      Object.assign(server, { isEnabled: true, isBroken: false })
      return page.evaluate(config => void mcpController.startServer(config), toConfig(server))
    case 'switch off':
      server.isEnabled = false
      return page.evaluate(id => void mcpController.stopServer(id), server.name)
    case 'edit':
      server.version++
      server.isBroken = false
      return page.evaluate(config => void mcpController.updateServer(config), toConfig(server))
    case 'kill':
    case 'hang':
      for (const { pid, command } of listServers()) {
        if (!command[3]?.startsWith(server.name)) continue
        server.isBroken = true
        process.kill(pid, action === 'kill' ? 'SIGKILL' : 'SIGSTOP')
      }
  }
}

async function checkThatOnlyEnabledRun(page: Page, servers: readonly Server[]): Promise<void> {
  const expected = servers.filter(({ isEnabled }) => isEnabled).map(({ name, version }) => `${name}.${version}`)
  const read = async () => {
    const offered = await page.evaluate(() => Object.keys(mcpController.getAvailableTools()))
    return { offered, running: listServers().map(({ command }) => command[3]) }
  }
  const isSettled = async () => {
    const { offered, running } = await read()
    return offered.length === expected.length && running.toSorted().join() === expected.toSorted().join()
  }
  await until(isSettled).catch(async () => {
    throw new Error(`${expected} are enabled, but there are ${JSON.stringify(await read(), null, 1)}`)
  })
}
