// Opens the newest build. A restart and the start at log-in come here, since every build has a folder of its own.
import { newestProgram } from './build.mjs'

await import(newestProgram())
