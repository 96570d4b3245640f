import { dirname, join } from 'node:path'
import { pathToFileURL } from 'node:url'

const builtFile = (name: string) => join(dirname(process.env.PARLANE_PROGRAM ?? ''), name)

/** The process that owns the databases, as it was built with the program under test. */
export const databaseProgram = builtFile('database-process.js')
/** The threads that read files and cut texts up. */
export const threadPrograms = {
  parser: pathToFileURL(builtFile('parser-thread.js')),
  chunks: pathToFileURL(builtFile('chunk-thread.js')),
}
