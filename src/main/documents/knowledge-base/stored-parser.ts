// How the database holds which parser a knowledge base has. The token of a service is as secret as a password.
import { type DocumentParserConfig, DocumentParserConfigSchema } from '../../../shared/settings/settings'
import type { Database } from '../../database/databases'
import type { Row } from '../../database/messages'
import { getLogger } from '../../logging/logger'
import { isSealed, type SecretBox } from '../../store/secret-box'

const log = getLogger('knowledge-base:db')

export function writeParser({ type, mineru }: DocumentParserConfig, secrets: SecretBox): string {
  return JSON.stringify({ type, ...(mineru && { mineru: { apiToken: secrets.seal(mineru.apiToken) } }) })
}

/** Without a token that can't be opened, the service will ask for one. */
export function readParser(json: Row[string] | undefined, secrets: SecretBox): DocumentParserConfig | undefined {
  const stored = readStored(json)
  const apiToken = stored?.mineru && secrets.open(stored.mineru.apiToken)
  return stored && { type: stored.type, ...(apiToken && { mineru: { apiToken } }) }
}

/** Earlier versions wrote tokens as they are. Nothing of them stays in the file. */
export async function sealOldTokens(database: Database, secrets: SecretBox): Promise<void> {
  const { rows } = await database.execute('SELECT id, document_parser FROM knowledge_base')
  const clear = rows.flatMap(({ id, document_parser: json }) => {
    const parser = readStored(json)
    return parser?.mineru && !isSealed(parser.mineru.apiToken) ? [{ id: Number(id), parser }] : []
  })
  if (!clear.length) return
  await database.execute('PRAGMA secure_delete = ON')
  await database.batch(
    clear.map(({ id, parser }) => ({
      sql: 'UPDATE knowledge_base SET document_parser = ? WHERE id = ?',
      args: [writeParser(parser, secrets), id],
    })),
  )
  await database.execute('PRAGMA wal_checkpoint(TRUNCATE)')
}

function readStored(json: Row[string] | undefined): DocumentParserConfig | undefined {
  if (!json) return undefined
  try {
    return DocumentParserConfigSchema.parse(JSON.parse(String(json)))
  } catch (error) {
    log.error('[DB] Failed to read a document parser:', error)
    return undefined
  }
}
