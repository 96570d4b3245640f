// Links of web pages that ask for an MCP server: "parlane://mcp/install?server=…".
import { useNavigate, useSearch } from '@tanstack/react-router'
import { useEffect } from 'react'
import { stringField } from '../../../../shared/records'
import type { MCPServerConfig } from '../../../../shared/settings/settings'
import { getLogger } from '../../../platform/logging/logger'
import { splitExactText } from '../../render/components/exact-text'
import { findLookAlikes } from '../../render/components/look-alikes'
import { openConfigModal } from './register-config-modal'
import { describeFault, parseServerFromJson } from './server-json'

const log = getLogger('mcp:install')

/** Shows people what a link asks for, in a dialog of its own. Nothing starts and nothing is stored before they say so. */
export function useInstallLink(): void {
  const navigate = useNavigate()
  const asked = useSearch({
    strict: false,
    select: (search: Record<string, unknown>) => stringField(search, 'install'),
  })
  useEffect(() => {
    if (!asked) return
    // Or a reload and the way back would ask again.
    void navigate({ to: '/settings/mcp', search: {}, replace: true })
    const server = readInstallLink(asked)
    if (server) void openConfigModal({ mode: 'add', server, isFromLink: true })
  }, [asked, navigate])
}

function readInstallLink(asked: string): MCPServerConfig | undefined {
  try {
    const server = parseServerFromJson(decodeBase64(asked))
    if (isPlain(server)) return server
    log.error('A link asks for an MCP server with characters that make it look like another one')
  } catch (error) {
    log.error('A link asks for an MCP server that can not be read:', describeFault(error))
  }
}

/** In an address every "+" has become a space. Links may use the alphabet for addresses, too. */
export function decodeBase64(text: string): string {
  const standard = text.replaceAll(' ', '+').replaceAll('-', '+').replaceAll('_', '/')
  return new TextDecoder().decode(Uint8Array.from(atob(standard), letter => letter.charCodeAt(0)))
}

/** What people read in the dialog is what would start. Joined pictures in a name do no harm. */
function isPlain({ name, transport }: MCPServerConfig): boolean {
  const isSeen = (text: string) => !/[\n\t]/.test(text) && splitExactText(text).every(({ kind }) => kind !== 'hidden')
  // Letters of another alphabet lead to another address, and many blanks push the rest of a command out of sight.
  const isMeant = (text: string) => !/ {3}/.test(text) && findLookAlikes(text).every(({ lookAlike }) => !lookAlike)
  return (
    isSeen(name.replaceAll(/[\u200d\ufe0f]/g, '')) && listTexts(transport).every(text => isSeen(text) && isMeant(text))
  )
}

const listTexts = (value: unknown): string[] =>
  typeof value === 'object' && value !== null
    ? Object.entries(value).flatMap(([key, inner]) => [key, ...listTexts(inner)])
    : [String(value)]
