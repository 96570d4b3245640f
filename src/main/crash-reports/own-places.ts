// Where in the program's own code an error was. Its stack begins with its message, whose lines may look like places, and
// a place in another program's code names a file of people's.
import { existsSync } from 'node:fs'
import { dirname, isAbsolute, join, relative, resolve } from 'node:path'
import type { StackFrame, StackParser } from '@sentry/core'
import { getAssetPath, getRendererFolder } from '../environment/folders'

const PLACE = /^\s+at .+:\d+:\d+\)?$/

const programFolder = dirname(getAssetPath())

export const onlyOwnPlaces =
  (parse: StackParser): StackParser =>
  stack => {
    const places = stack.split('\n').filter(line => PLACE.test(line))
    return parse(places.join('\n')).flatMap(place => nameFile(place) ?? [])
  }

/** Within the program's folder: where people have put that is theirs. */
function nameFile(place: StackFrame): StackFrame | undefined {
  const { filename = '' } = place
  if (/^node:[\w/]+$/.test(filename)) return place
  const path = findFile(filename)
  const name = relative(programFolder, path)
  if (name.startsWith('..') || isAbsolute(name) || !existsSync(path)) return undefined
  return isOfPage(filename) ? place : { ...place, filename: name }
}

/** A page's script lies in the folder that the page is served from. */
export function findFile(filename: string): string {
  return isOfPage(filename) ? join(getRendererFolder(), new URL(filename).pathname) : resolve(programFolder, filename)
}

const isOfPage = (filename: string) => /^https?:/.test(filename) && URL.canParse(filename)
