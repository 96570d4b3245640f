// MCP servers in the JSON that their instructions show and other programs keep.
import { isPlainObject } from 'es-toolkit'
import { z } from 'zod'
import type { MCPServerConfig } from '../../../../shared/settings/settings'
import { getLogger } from '../../../platform/logging/logger'

const texts = z.record(z.string(), z.string())

const LocalEntry = z
  .object({
    command: z.string(),
    /** Instructions leave out an empty list. */
    args: z.array(z.string()).default([]),
    env: texts.optional(),
    name: z.string().optional(),
  })
  .transform(entry => ({ ...entry, type: 'stdio' as const }))

const RemoteEntry = z
  .object({
    url: z.string().optional(),
    baseUrl: z.string().optional(),
    headers: texts.optional(),
    name: z.string().optional(),
  })
  .transform(({ url, baseUrl, headers, name }, context) => {
    const address = url ?? baseUrl
    if (address !== undefined) return { type: 'http' as const, url: address, headers, name }
    context.addIssue({ code: 'custom', path: ['url'], message: 'url is required' })
    return z.NEVER
  })

const log = getLogger('mcp:import')

/** Each entry of "mcpServers" that is one. They are off until people switch them on. */
export function parseServersFromJson(text: string): MCPServerConfig[] {
  try {
    const { mcpServers } = z.object({ mcpServers: z.record(z.string(), z.unknown()) }).parse(JSON.parse(text))
    return Object.entries(mcpServers).flatMap(([key, entry]) => readMember(key, entry) ?? [])
  } catch (error) {
    log.warn('The text names no MCP servers:', describeFault(error))
    return []
  }
}

/** The first one of "mcpServers", or the one that the text itself is. Throws when there is none. */
export function parseServerFromJson(text: string): MCPServerConfig {
  const value: unknown = JSON.parse(text)
  if (!isPlainObject(value) || !('mcpServers' in value)) return readEntry(value)
  const [key, entry] = Object.entries(value.mcpServers ?? {})[0] ?? []
  return readEntry(entry, key)
}

/** What may be logged of a failure: which field is wrong. The text itself may hold keys, and its parser quotes it. */
export function describeFault(error: unknown): string {
  if (!(error instanceof z.ZodError)) return 'it is no valid JSON'
  return error.issues.map(({ path, message }) => `${path.join('.')}: ${message}`).join(', ')
}

function readMember(key: string, entry: unknown): MCPServerConfig | undefined {
  try {
    return { ...readEntry(entry, key), enabled: false }
  } catch (error) {
    log.warn(`The MCP server "${key}" was left out:`, describeFault(error))
    return undefined
  }
}

function readEntry(entry: unknown, key = ''): MCPServerConfig {
  const local = LocalEntry.safeParse(entry).data
  const { name = key, ...transport } = local ?? RemoteEntry.parse(entry)
  return { id: crypto.randomUUID(), name, enabled: true, protocolMode: 'auto', transport }
}
