// The program with live reload: a changed page is loaded anew, a changed main process starts again.
import { spawn } from 'node:child_process'
import { build } from 'vite'

export async function develop(program, args) {
  let child = null
  let restarting = false

  const page = await watch('vite.config.ts')
  const main = await watch('vite.main.config.ts')
  start()
  page.on('event', event => event.code === 'END' && child?.connected && child.send('reload-page'))
  main.on('event', event => event.code === 'END' && restart())

  function start() {
    child = spawn(process.execPath, [program, ...args], { stdio: ['inherit', 'inherit', 'inherit', 'ipc'] })
    child.once('exit', code => {
      if (!restarting) process.exit(code ?? 1)
      restarting = false
      start()
    })
  }

  function restart() {
    restarting = true
    child.kill()
  }
}

/** Builds once, then again after each change. */
async function watch(configFile) {
  const watcher = await build({ configFile, logLevel: 'warn', build: { watch: {}, minify: false } })
  await new Promise((resolve, reject) => {
    watcher.on('event', function first(event) {
      if (event.code === 'ERROR') reject(event.error)
      if (event.code !== 'END') return
      watcher.off('event', first)
      resolve()
    })
  })
  return watcher
}
