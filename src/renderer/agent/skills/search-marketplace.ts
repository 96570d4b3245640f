/*
 * Asks the marketplace's search for skills that match a text, and checks the answer's shape with
 * zod before handing the entries on.
 */
import { z } from 'zod'
import { addresses } from '../../../shared/addresses'
import { lenient } from '../../../shared/lenient'
import { requestJson } from '../search/search-request'

/** Skills that others have published, by the repositories on GitHub in which they lie. */
const MarketplaceSkillSchema = z.object({
  id: lenient(z.string()),
  skillId: lenient(z.string()),
  name: z.string(),
  description: lenient(z.string()),
  source: z.string(),
  installs: lenient(z.number()),
})
export type MarketplaceSkill = z.infer<typeof MarketplaceSkillSchema>

/**
 * An answer without skills counts as nothing found. One entry without a name or source makes the
 * whole parse throw.
 */
const AnswerSchema = z.object({ skills: z.array(MarketplaceSkillSchema).default([]) })

export async function searchMarketplace(
  text: string,
  limit: number,
  signal?: AbortSignal,
): Promise<MarketplaceSkill[]> {
  const query = { q: text, limit: String(limit) }
  return AnswerSchema.parse(await requestJson(`${addresses.skillsMarketplaceOrigin}/api/search`, { query, signal }))
    .skills
}
