import { hashText } from '../../../shared/hash-text'

const SERVER_NAME_REGEX = /^[A-Za-z0-9_-]+$/
/** What services accept. One tool with another name, and they refuse the whole request. */
const ACCEPTED_NAME = /^[A-Za-z0-9_-]{1,64}$/
const LONGEST_NAME = 64

/** The name under which a model sees the tool of a server. */
export function normalizeToolName(serverName: string, toolName: string): string {
  const server = serverName.replaceAll(/\s+/g, '_')
  const name = SERVER_NAME_REGEX.test(server) ? `mcp__${server.toLowerCase()}__${toolName}` : `mcp__${toolName}`
  // The ending keeps names apart that differ only in what had to go.
  return ACCEPTED_NAME.test(name) ? name : withEnding(name.replaceAll(/[^A-Za-z0-9_-]/g, '_'), name)
}

/** The name with an ending that each text makes different. */
export function withEnding(name: string, text: string): string {
  const ending = `_${hashText(text)}`
  return name.slice(0, LONGEST_NAME - ending.length) + ending
}
