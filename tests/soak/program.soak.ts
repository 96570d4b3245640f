// Kills the whole program, or only its browser, while the page writes settings and blobs. The next start must come up
// and hold every write that the page was told of.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { SecretBox } from '../../src/main/store/secret-box'
import { loadSecretKeys } from '../../src/main/store/secret-key'
import { Store } from '../../src/main/store/store'
import { startProgram } from '../app/program'
import { killBrowser } from './kill-browser'

export default async function soak(rounds: number): Promise<void> {
  const userData = mkdtempSync(join(tmpdir(), 'parlane-soak-'))
  const confirmed = { settings: 0, blob: 0 }
  let told = 0
  for (let round = 1; round <= rounds; round++) {
    const program = await startProgram({ userData })
    program.page.on('console', message => {
      const [, key, version] = /^confirmed (settings|blob) (\d+)$/.exec(message.text()) ?? []
      if (key !== 'settings' && key !== 'blob') return
      confirmed[key] = Math.max(confirmed[key], Number(version))
      told++
    })
    await program.page.evaluate(writeFrom(Math.max(confirmed.settings, confirmed.blob) + 1000))
    await new Promise(resolve => setTimeout(resolve, Math.random() * 500))
    if (round % 2) await program.kill()
    else {
      killBrowser(userData)
      await program.stop()
    }

    const store = new Store(userData, new SecretBox(await loadSecretKeys(userData, false)))
    const settings = store.get('settings') as { fontSize?: number; providers?: { a: { apiKey: string } } } | undefined
    const blob = await store.blobs.getStoreBlob('soak')
    const found = { settings: settings?.fontSize ?? 0, blob: Number.parseInt(blob ?? '0', 10) }
    const whole = settings?.providers?.a.apiKey === `key-${found.settings}` && blob?.endsWith(`:${found.blob}`)
    if (!whole || found.settings < confirmed.settings || found.blob < confirmed.blob) {
      throw new Error(`After kill ${round}: ${JSON.stringify({ found, confirmed, whole })} in ${userData}`)
    }
  }
  if (told < rounds) throw new Error(`Only ${told} writes were confirmed in ${rounds} rounds`)
  console.log(`${told} confirmed writes survived ${rounds} kills of the program or its browser`)
  rmSync(userData, { recursive: true, force: true, maxRetries: 5 })
}

/** For the page, as text: it writes both kinds at once, and tells of each write that was confirmed. */
const writeFrom = (first: number) => `
  const { invoke } = parlaneBridge
  const loop = async (key, write) => {
    for (let version = ${first}; ; version++) {
      await write(version)
      console.log('confirmed ' + key + ' ' + version)
    }
  }
  const settings = version => JSON.stringify({ fontSize: version, providers: { a: { apiKey: 'key-' + version } } })
  void loop('settings', version => invoke('setStoreValue', 'settings', settings(version)))
  void loop('blob', version => invoke('setStoreBlob', 'soak', version + ':' + 'x'.repeat(500_000) + ':' + version))
`
