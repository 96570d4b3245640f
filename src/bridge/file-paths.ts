import type { Invoke } from '../shared/channels/channels'

/** A page never learns the path of a file, but its browser tells the main process, which takes the file from here. */
export function filePaths(invoke: Invoke): (file: File) => Promise<string> {
  const files = new Map<number, File>()
  let lastFile = 0
  Object.defineProperty(globalThis, 'parlaneFile', {
    value: (number: number) => files.get(number),
    configurable: true, // tests build several bridges
  })

  return async file => {
    const number = ++lastFile
    files.set(number, file)
    try {
      return await invoke('frame:file-path', number)
    } finally {
      files.delete(number)
    }
  }
}
