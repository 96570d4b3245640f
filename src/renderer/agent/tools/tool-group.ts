import type { ToolSet } from 'ai'

/** Tools that belong together, with what the system prompt says of them. */
export interface ToolGroup {
  tools: ToolSet
  description: string
}
