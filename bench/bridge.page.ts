// The page of the bridge's benchmark. It measures by itself, as a debugger that listens would slow every message down.
import '../src/bridge/index'

const ROUNDS = 7
const LOADS = [
  { name: '10,000 small calls at once', calls: 10_000, load: 'a small text' },
  { name: '50 MB of bytes up and down', calls: 1, load: new Uint8Array(50_000_000).fill(7) },
]

const bridge = globalThis.parlaneBridge
if (!bridge) throw new Error('There is no bridge')
const { invoke } = bridge
const socket = new WebSocket(await invoke('getHostname')) // where the bare echo listens
socket.binaryType = 'arraybuffer'
await new Promise(resolve => socket.addEventListener('open', resolve))

for (const { name, calls, load } of LOADS) {
  const times: { ours: number; bare: number }[] = []
  for (let round = 0; round < ROUNDS; round++) {
    times.push({ bare: await time(() => echo(calls, load)), ours: await time(() => call(calls, load)) })
  }
  await invoke('appLog', JSON.stringify({ name, times }))
}
await invoke('relaunch')

function echo(calls: number, load: string | Uint8Array<ArrayBuffer>): Promise<void> {
  return new Promise(resolve => {
    let answers = 0
    socket.onmessage = () => {
      answers++
      if (answers === calls) resolve()
    }
    for (let count = 0; count < calls; count++) socket.send(load)
  })
}

/** The channel stands for any: the main process of this benchmark gives back what it gets, bytes too. */
async function call(calls: number, load: string | Uint8Array): Promise<void> {
  const answers = await Promise.all(Array.from({ length: calls }, () => invoke('getStoreBlob', load as string)))
  if (answers.some(answer => answer?.length !== load.length)) throw new Error('An answer is not whole')
}

async function time(run: () => Promise<void>): Promise<number> {
  const start = performance.now()
  await run()
  return performance.now() - start
}
