// Anything can be thrown. What is no error becomes one that tells its kind and codes, never its content.
import { isRecord } from '../records'

/**
 * One letter or digit and at most 63 more characters, none of them a space: `ECONNRESET` passes, a
 * sentence doesn't.
 */
const SAFE_ERROR_DESCRIPTOR_PATTERN = /^[a-z\d][a-z\d._:/-]{0,63}$/i

export function normalizeErrorForSentry(thrown: unknown): Error {
  if (thrown instanceof Error) return thrown
  // The set drops repeats: `{ code: 'E1', error: { code: 'E1' } }` yields `Non-Error exception
  // (object; code=E1)`.
  const error = new Error(`Non-Error exception (${[...new Set(describe(thrown))].join('; ')})`)
  error.name = 'NonErrorException'
  return error
}

function describe(thrown: unknown): string[] {
  if (thrown === null) return ['null']
  if (Array.isArray(thrown)) return ['array']
  if (typeof thrown === 'number' && Number.isFinite(thrown)) return ['number', `value=${thrown}`]
  if (!isRecord(thrown)) return [typeof thrown]
  // Just one level is opened: an `error` within this `error` is left out.
  const inner = isRecord(thrown.error) ? codesOf(thrown.error) : []
  return ['object', ...codesOf(thrown), ...inner]
}

function codesOf(record: Record<string, unknown>): string[] {
  const fields = [
    ['name', record.name],
    ['type', record.type],
    ['code', record.code],
    ['status', record.status],
    ['status_code', record.statusCode],
  ]
  return fields.filter(([, value]) => isSafe(value)).map(([label, value]) => `${label}=${value}`)
}

function isSafe(value: unknown): boolean {
  // `Number.isFinite` converts nothing, so missing fields, booleans and objects drop out, while a
  // `status` of 0 stays.
  return typeof value === 'string' ? SAFE_ERROR_DESCRIPTOR_PATTERN.test(value) : Number.isFinite(value)
}
