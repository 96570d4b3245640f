// The program with live reload: a changed page is loaded anew, a changed main process starts again.
import { spawn } from 'node:child_process'
import { build } from 'vite'
import { newBuildFolder, outputOf, programOf } from './build.mjs'

export async function develop(args) {
  const folder = newBuildFolder()
  const output = outputOf(folder)
  let child = null
  let restarting = false

  const page = await watch(output.page)
  const main = await watch(output.main)
  start()
  page.on('event', event => event.code === 'END' && child?.connected && child.send('reload-page'))
  main.on('event', event => event.code === 'END' && restart())

  function start() {
    child = spawn(process.execPath, [programOf(folder), ...args], { stdio: ['inherit', 'inherit', 'inherit', 'ipc'] })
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

/** Builds once, then again after each change. The mode opens the developers' pages. */
async function watch(output) {
  const watcher = await build({
    ...output,
    mode: 'development',
    logLevel: 'warn',
    build: { ...output.build, watch: {}, minify: false },
  })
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
