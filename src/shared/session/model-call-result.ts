import { z } from 'zod'

/** What a model is to use tools for, when it is asked whether it can. */
export type ToolUseScope = 'agent' | 'web-browsing' | 'knowledge-base' | 'read-file'

export const SearchResultItemSchema = z.object({ title: z.string(), link: z.string(), snippet: z.string() })
export type SearchResultItem = z.infer<typeof SearchResultItemSchema>
