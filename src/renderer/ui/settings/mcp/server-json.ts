// MCP servers in the JSON that their instructions show and other programs keep.
import { z } from 'zod'
import type { MCPServerConfig, MCPTransportConfig } from '../../../../shared/settings/settings'
import { getLogger } from '../../../platform/logging/logger'

const texts = z.record(z.string(), z.string())

const LocalEntry = z.object({
  command: z.string(),
  args: z.array(z.string()),
  env: texts.optional(),
  name: z.string().optional(),
})

const RemoteEntry = z
  .object({
    url: z.string().optional(),
    baseUrl: z.string().optional(),
    headers: texts.optional(),
    name: z.string().optional(),
  })
  .refine(({ url, baseUrl }) => (url ?? baseUrl) !== undefined, { path: ['url'], message: 'url is required' })

const log = getLogger('mcp:import')

/** Each entry of "mcpServers" that is one. They are off until people switch them on. */
export function parseServersFromJson(text: string): MCPServerConfig[] {
  const entries = z.object({ mcpServers: z.record(z.string(), z.unknown()) }).safeParse(readJson(text)).data?.mcpServers
  if (!entries) {
    log.warn('The text names no MCP servers')
    return []
  }
  return Object.entries(entries).flatMap(([key, entry]) => {
    try {
      return { ...readEntry(entry, key), enabled: false }
    } catch (error) {
      log.warn(`The MCP server "${key}" was left out:`, describeFault(error))
      return []
    }
  })
}

/** The first one of "mcpServers", or the one that the text itself is. Throws when there is none. */
export function parseServerFromJson(text: string): MCPServerConfig {
  const value = readJson(text)
  const list = z.object({ mcpServers: z.record(z.string(), z.unknown()) }).safeParse(value).data
  const [key, entry] = list ? (Object.entries(list.mcpServers)[0] ?? []) : ['', value]
  return readEntry(entry, key)
}

/** What may be logged of a failure: the fields at fault, never the text, which may hold keys. */
export function describeFault(error: unknown): string {
  if (!(error instanceof z.ZodError)) return 'no valid JSON'
  return error.issues.map(({ path, message }) => `${path.join('.')}: ${message}`).join(', ')
}

function readJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined // The error would quote the text.
  }
}

function readEntry(entry: unknown, key = ''): MCPServerConfig {
  const local = LocalEntry.safeParse(entry).data
  const { name = key, ...transport } = local ? readLocal(local) : readRemote(RemoteEntry.parse(entry))
  return { id: crypto.randomUUID(), name, enabled: true, protocolMode: 'auto', transport }
}
