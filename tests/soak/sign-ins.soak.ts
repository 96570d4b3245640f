// Several chats renew one sign-in while answers are lost, late or refused, the page is loaded anew and the program is
// killed. The provider takes each refresh token once. Nobody may be signed out but by a refusal.
import { setTimeout as wait } from 'node:timers/promises'
import type { ModelDependencies } from '../../src/shared/models/call/model-dependencies'
import { openService } from '../services/open-service'
import { startSignInVendor } from '../services/sign-in-vendor'

const DISTURBANCES = ['none', 'none', 'late', 'lost', 'load the page anew', 'kill the program'] as const
const random = (limit: number) => Math.floor(Math.random() * limit)

export default async function soak(rounds: number): Promise<void> {
  const vendor = await startSignInVendor()
  Object.assign(process.env, vendor.env)
  // They read the addresses when they are loaded.
  const { createProviderSignIns } = await import('../../src/main/oauth/provider-sign-ins')
  const { RendererOAuthAdapter } = await import('../../src/renderer/models/dependencies/oauth-adapter')
  const { SettingsService } = await import('../../src/renderer/core/settings/settings-service')
  const { createSignIn } = await import('../../src/shared/models/sign-in/sign-in')

  let disk: unknown = null
  const storage = {
    read: async () => disk,
    write: async (value: unknown) => {
      await wait(random(5))
      disk = structuredClone(value)
    },
    remove: async () => {},
    flush: async () => {},
    keep: async () => {},
  }
  /** One start of the program; a killed one writes and asks no more. */
  const start = async () => {
    const state = { isAlive: true }
    const alive = <Result>(result: Result): Result => {
      if (!state.isAlive) throw new Error('killed')
      return result
    }
    const main = openService({ name: 'OAuth', ...createProviderSignIns(async () => {}, 0) })
    const ask = async (name: string, ...values: unknown[]) => alive(await main(`oauth:${name}`, ...values)) as any
    const loadPage = async () => {
      const write = async (value: unknown) => storage.write(alive(value))
      const settings = new SettingsService({ ...storage, write }, { isDesktopLike: true })
      await settings.hydrate()
      const platform = { refreshOAuth: (id: string, credential: unknown) => ask('refresh', id, credential) }
      const oauth = new RendererOAuthAdapter(() => settings, platform)
      return { settings, oauth }
    }
    return { state, ask, loadPage }
  }

  let program = await start()
  let page = await program.loadPage()
  const readSettings = () => page.settings.getSettings().providers?.minimax ?? {}
  const signIn = async () => {
    await program.ask('start-device-flow', 'minimax')
    const { credentials } = await program.ask('wait-device-token', 'minimax')
    page.settings.updateSettings(() => ({ providers: { minimax: { activeAuthMode: 'oauth', oauth: credentials } } }))
    await page.settings.flushPersistence()
  }
  const counts = new Map<string, number>()
  const count = (what: string) => counts.set(what, (counts.get(what) ?? 0) + 1)
  /** A renewal may have counted at the provider without ever arriving here. */
  let mayBeSpent = false
  vendor.lifetime = 60 // always due
  await signIn()

  for (let round = 0; round < rounds; round++) {
    const disturbance = DISTURBANCES[random(DISTURBANCES.length)] ?? 'none'
    count(disturbance)
    vendor.disturb = () =>
      disturbance === 'lost' ? 'lose' : disturbance === 'late' ? { delay: random(40) } : undefined
    const refusedBefore = vendor.refusals
    const answers = Array.from({ length: 3 }, async () => {
      await wait(random(10))
      const sent: string[] = []
      const apiRequest = async ({ headers }: { headers?: Record<string, string> }) => {
        sent.push(headers?.authorization?.replace('Bearer ', '') ?? '')
        return new Response('{}')
      }
      const dependencies = { oauth: page.oauth, platformType: 'desktop', request: { apiRequest } }
      const model = createSignIn('minimax', readSettings(), dependencies as unknown as ModelDependencies)
      await model?.fetch('https://a.example/v1/models')
      return sent[0]
    })
    const settled = Promise.allSettled(answers)
    if (disturbance === 'load the page anew' || disturbance === 'kill the program') {
      await wait(random(30))
      if (disturbance === 'kill the program') {
        program.state.isAlive = false
        program = await start()
        mayBeSpent = true
      }
      page = await program.loadPage()
    }
    const results = await settled
    if (disturbance === 'lost') mayBeSpent = true

    const isSignedIn = !!readSettings().oauth
    if (!isSignedIn) {
      if (vendor.refusals === refusedBefore || !mayBeSpent)
        throw new Error(`Round ${round}, ${disturbance}: signed out`)
      count('signed out by a refusal')
      await signIn()
      mayBeSpent = false
    } else if (disturbance === 'none' || disturbance === 'late') {
      const failed = results.find(result => result.status === 'rejected')
      if (failed && !mayBeSpent) throw new Error(`Round ${round}, ${disturbance}: ${failed.reason}`)
      if (!failed) mayBeSpent = false
    }
  }
  console.log([...counts].map(([what, times]) => `${what}: ${times}`).join(', '))
  await vendor.close()
}
