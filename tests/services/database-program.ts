import { dirname, join } from 'node:path'

/** The process that owns the databases, as it was built with the program under test. */
export const databaseProgram = join(dirname(process.env.PARLANE_PROGRAM ?? ''), 'database-process.js')
