// The skills that ship with the program. Their texts lie in `assets/skills`, where "{{siteOrigin}}" stands for an address
// of `shared/addresses.ts`.
import { readFile } from 'node:fs/promises'
import { type Addresses, addresses } from '../../../../shared/addresses'
import { getAssetPath } from '../../../environment/folders'

/** In the order in which people see them. */
export const builtinSkills = [
  { name: 'data-analysis', version: 1 },
  { name: 'parlane-product-info', version: 4 },
  { name: 'loftwell', version: 1 },
  { name: 'frontend-design', version: 1 },
] as const

/** A whole SKILL.md. */
export async function readSeedText(name: string): Promise<string> {
  const text = await readFile(getAssetPath('skills', `${name}.md`), 'utf8')
  return text.replace(/{{(\w+)}}/g, (_, address: keyof Addresses) => addresses[address])
}
