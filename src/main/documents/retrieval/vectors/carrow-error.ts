/**
 * Defines an error that carries an id, a domain, a category and details besides its message. The
 * message is the given text, else that of the cause. As JSON, the id appears as `code`, and
 * `toString` gives that same JSON, ready for a log.
 */
interface ErrorDefinition {
  /** Names the failure, such as "LIBSQL_VECTOR_QUERY_FAILED". */
  id: string
  domain: ErrorDomain
  category: ErrorCategory
  details?: Record<string, unknown>
  /** Otherwise the cause speaks for itself. */
  text?: string
}

export type ErrorDomain = 'STORAGE' | 'CARROW_VECTOR'
/** Whose fault it is. */
export type ErrorCategory = 'UNKNOWN' | 'USER' | 'SYSTEM' | 'THIRD_PARTY'

export class CarrowError extends Error {
  override name = 'CarrowError'
  readonly id: string
  readonly domain: ErrorDomain
  readonly category: ErrorCategory
  readonly details: Record<string, unknown>

  constructor({ id, domain, category, details = {}, text }: ErrorDefinition, thrown?: unknown) {
    // Something thrown that is no Error is wrapped in one, so the cause has a message to fall back
    // on. Undefined means that there is no cause.
    const cause = thrown === undefined || thrown instanceof Error ? thrown : new Error(String(thrown))
    super(text ?? cause?.message ?? 'Unknown error', cause && { cause })
    this.id = id
    this.domain = domain
    this.category = category
    this.details = details
  }

  toJSONDetails() {
    const { message, domain, category, details } = this
    return { message, domain, category, details }
  }

  toJSON() {
    return { message: this.message, details: this.toJSONDetails(), code: this.id }
  }

  override toString(): string {
    return JSON.stringify(this)
  }
}
