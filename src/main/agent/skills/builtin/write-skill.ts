// Writes a skill that the hosted service describes.
import { mkdir, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { z } from 'zod'
import { lenient } from '../../../../shared/lenient'
import { parseSkillFile, SKILL_FILE } from '../skill-file'
import { normalizeSkillFilePath } from '../skill-file-path'
import { SOURCE_FILE } from '../skill-root'

const FileSchema = z.object({
  path: z.string(),
  content: z.string(),
  hash: lenient(z.string()),
  size: lenient(z.number()),
})

/** As the service sends it, which has several ways to say "none". A bad file still refuses the skill. */
export const SkillDetailSchema = z.object({
  name: z.string(),
  description: z.string(),
  license: lenient(z.string()),
  metadata: lenient(z.record(z.string(), z.unknown())),
  allowed_tools: z.array(z.string()).nullish(),
  body: z.string().refine(body => body.trim()),
  files: z.preprocess(files => (Array.isArray(files) ? files : []), z.array(FileSchema)),
  hash: lenient(z.string()),
  version: lenient(z.number()),
})
export type SkillDetail = z.infer<typeof SkillDetailSchema>

/** Into an empty folder. Fails before it writes anything when a file has no place there. */
export async function writeSkill(folder: string, detail: SkillDetail): Promise<void> {
  const files = new Map<string, string>()
  for (const { path, content } of detail.files) {
    const normal = normalizeSkillFilePath(path)
    const isReserved = [SKILL_FILE, SOURCE_FILE].some(name => name.toLowerCase() === normal?.toLowerCase())
    if (normal === null || isReserved) throw new Error(`Invalid file path in skill ${detail.name}: ${path}`)
    if (files.has(normal)) throw new Error(`Duplicate file path in skill ${detail.name}: ${path}`)
    files.set(normal, content)
  }
  files.set(SKILL_FILE, describe(detail))
  for (const [path, content] of files) {
    await mkdir(dirname(join(folder, path)), { recursive: true })
    await writeFile(join(folder, path), content, { flush: true })
  }
  if (!parseSkillFile(join(folder, SKILL_FILE))) throw new Error(`${detail.name} could not be read again`)
}

function describe({ name, description, license, metadata, allowed_tools, body }: SkillDetail): string {
  const frontMatter = serializeFrontmatter({ name, description, license, metadata, allowedTools: allowed_tools })
  return `---\n${frontMatter}\n---\n\n${body.trim()}\n`
}

/** Every value stands as JSON, which is YAML too and quotes whatever a text holds. What is empty is left out. */
function serializeFrontmatter(fields: Record<string, string | unknown[] | Record<string, unknown> | null | undefined>) {
  return Object.entries(fields)
    .flatMap(([key, value]) => {
      if (!value || typeof value === 'string') return value ? `${key}: ${JSON.stringify(value)}` : []
      const items = Array.isArray(value)
        ? value.map(item => `  - ${JSON.stringify(item)}`)
        : Object.entries(value).map(([name, item]) => `  ${JSON.stringify(name)}: ${JSON.stringify(item)}`)
      return items.length ? [`${key}:`, ...items] : []
    })
    .join('\n')
}
