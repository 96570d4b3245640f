// Reads a SKILL.md. People, models and strangers write them, so anything may stand in one.
import { readFileSync, statSync } from 'node:fs'
import { parse, Schema } from 'yaml'
import { isRecord } from '../../../shared/records'
import { isValidSkillName, type SkillMetadata } from '../../../shared/skills/skills'
import { getLogger } from '../../logging/logger'
import { splitFrontMatter } from './split-front-matter'

export const SKILL_FILE = 'SKILL.md'
const MAX_FILE_BYTES = 1024 * 1024
/** Each field is compared with all others: a megabyte of them takes minutes, in which everybody waits. */
export const MAX_FRONT_MATTER_LENGTH = 32 * 1024
const MAX_DESCRIPTION_LENGTH = 1024
const MAX_COMPATIBILITY_LENGTH = 500
const NAME_RULE = '(must be lowercase alphanumeric + hyphens, 1-64 chars)'

/** Without it a date would pass for a text. */
const WITH_DATES = new Schema({ schema: 'core', customTags: ['timestamp'] })
const log = getLogger('skills:parser')

export interface SkillFile {
  metadata: SkillMetadata
  body: string
}

/** Null when there is none, and when it is no skill, which the log then tells. In a folder that is given the skill has the folder's name. */
export function parseSkillFile(path: string, folderName?: string): SkillFile | null {
  try {
    const text = readSmallFile(path)
    if (text === null) return null
    const { fields, body } = readFrontMatter(text)
    const { name: ownName, description } = fields
    if (!isText(ownName)) return refuse("Skill file missing or invalid 'name' field:", path)
    if (!isText(description)) return refuse("Skill file missing or invalid 'description' field:", path)
    const name = folderName ?? ownName
    if (name !== ownName) {
      if (!isValidSkillName(name)) return refuse(`Skill directory name has invalid format ${NAME_RULE}:`, path)
      log.warn(`Skill name "${ownName}" does not match directory name "${name}". Using directory name.`)
    }
    if (!isValidSkillName(name)) return refuse(`Skill file has invalid name format ${NAME_RULE}:`, path)
    if (description.length > MAX_DESCRIPTION_LENGTH)
      return refuse(`Skill file description exceeds ${MAX_DESCRIPTION_LENGTH} characters:`, path)
    return { metadata: { name, description, ...readOptionalFields(fields) }, body: body.trim() }
  } catch (error) {
    log.error(`Failed to parse skill file: ${path}`, error)
    return null
  }
}

/** The fields at the top, and the text below. Fails when they are no YAML. */
export function readFrontMatter(text: string): { fields: Record<string, unknown>; body: string } {
  const { frontMatter, body } = splitFrontMatter(text)
  if (frontMatter.length > MAX_FRONT_MATTER_LENGTH) throw new Error('The fields at its top are too long')
  const fields: unknown = parse(frontMatter, { schema: WITH_DATES, logLevel: 'error' }) // warnings go to the console
  return { fields: isRecord(fields) ? fields : {}, body }
}

/** Null when there is nothing. Fails for what is no regular file, as a pipe would never end, and for what is too large. */
export function readSmallFile(path: string): string | null {
  const stats = statSync(path, { throwIfNoEntry: false })
  if (!stats) return null
  if (!stats.isFile()) throw new Error('It is no file')
  if (stats.size > MAX_FILE_BYTES) throw new Error(`It is larger than ${MAX_FILE_BYTES} bytes`)
  return readFileSync(path, 'utf8')
}

function refuse(reason: string, path: string): null {
  log.warn(reason, path)
  return null
}

function readOptionalFields({ license, compatibility, metadata, allowedTools }: Record<string, unknown>) {
  const values = Object.entries(isRecord(metadata) ? metadata : {}).filter(([, value]) =>
    ['string', 'number', 'boolean'].includes(typeof value),
  )
  return {
    ...(isText(license) && { license }),
    ...(typeof compatibility === 'string' && compatibility.length <= MAX_COMPATIBILITY_LENGTH && { compatibility }),
    ...(values.length > 0 && { metadata: Object.fromEntries(values.map(([key, value]) => [key, String(value)])) }),
    ...(Array.isArray(allowedTools) && { allowedTools: allowedTools.filter(tool => typeof tool === 'string') }),
  }
}

const isText = (value: unknown): value is string => typeof value === 'string' && value !== ''
