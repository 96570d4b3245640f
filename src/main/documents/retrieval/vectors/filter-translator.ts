// Filters narrow a search by what is known of the texts: `{ tags: ['a', 'b'], 'page.number': { $gt: 5 } }`.
import { isRecord } from '../../../../shared/records'

export type MetadataFilter = Record<string, unknown>

/**
 * These take whole conditions instead of a value to compare with, so the checks and the
 * translation treat them apart from the other operators.
 */
const LOGICAL = ['$and', '$or', '$not', '$nor']
const BASIC = ['$eq', '$ne']
const LISTS = ['$in', '$nin', '$all']
/**
 * A key that begins with $ and is not in this set is reported by findProblems as unsupported. A
 * new operator has to be added here before it can pass.
 */
const OPERATORS = new Set([
  ...[...LOGICAL, ...BASIC, ...LISTS],
  ...['$gt', '$gte', '$lt', '$lte', '$elemMatch', '$exists', '$contains', '$size'],
])

/**
 * True for unknown operators too. That is how findProblems can tell a misspelt operator from a
 * field name.
 */
const isOperator = (key: string) => key.startsWith('$')
const isLogical = (key: string) => LOGICAL.includes(key)
/** A time is compared as a value. */
export const hasConditions = (value: unknown): value is MetadataFilter => isRecord(value) && !(value instanceof Date)

/** Gives every field an operator and its full name. Fails with all that is wrong in the filter. */
export function translateFilter(filter: MetadataFilter): MetadataFilter {
  // Problems are gathered before anything is rewritten, so one error can name several: `{ $gt: 5,
  // a: { $regex: 'x' } }` reports both $gt and $regex, parted by a comma.
  const problems = findProblems(filter)
  if (problems.length) throw new Error(problems.join(', '))
  return translateRecord(filter)
}

/**
 * Walks the filter and carries the dotted path of the place it has reached. Entries of an array
 * keep the path of the array, and a plain value or a Date ends the walk with no problem.
 */
function findProblems(node: unknown, path = ''): string[] {
  if (Array.isArray(node)) return node.flatMap(entry => findProblems(entry, path))
  if (!hasConditions(node)) return []
  return Object.entries(node).flatMap(([key, value]) => {
    const place = join(path, key)
    if (!isOperator(key)) return findProblems(value, place)
    if (!OPERATORS.has(key)) return [`Unsupported operator: ${key}`]
    if (isLogical(key)) return findLogicalProblems(key, value, path)
    return [
      ...(path ? [] : [`Invalid top-level operator: ${key}`]),
      ...(key === '$elemMatch' && !hasConditions(value) ? ['$elemMatch requires an object with conditions'] : []),
      ...findProblems(value, place),
    ]
  })
}

function findLogicalProblems(key: string, value: unknown, path: string): string[] {
  const place = join(path, key)
  if (key === '$not') {
    if (!hasConditions(value)) return ['$not operator requires an object']
    return Object.keys(value).length ? [] : ['$not operator cannot be empty']
  }
  // The last part of the path decides. `$and` directly within `$or` passes, because that path ends
  // in a logical operator, while `$or` below the field `a` is refused as `a.$or`. An empty path is
  // the top level, where these operators may stand.
  if (path && !isLogical(path.split('.').at(-1) ?? '')) {
    return [`Logical operator ${key} cannot be used at field level: ${place}`]
  }
  // An entry is direct when its one key is a comparing operator, as in `{ $eq: 1 }`, which names
  // no field to compare. An empty entry gets the name '' and so is not direct.
  const isDirect = (entry: unknown) => {
    const [name = '', ...others] = hasConditions(entry) ? Object.keys(entry) : []
    return !others.length && isOperator(name) && !isLogical(name)
  }
  if (!Array.isArray(value) || !value.some(isDirect)) return findProblems(value, place)
  return [`Logical operators must contain field conditions, not direct operators: ${place}`]
}

/** Fields within fields become one with a dotted name. Within logical operators names begin anew. */
function translateRecord(node: MetadataFilter, path = ''): MetadataFilter {
  // One key may yield several entries, since a nested record is spread into one entry for each of
  // its inner fields.
  const entries = Object.entries(node).flatMap(([key, value]): [string, unknown][] => {
    if (isLogical(key)) return [[key, translateLogical(value)]]
    if (isOperator(key)) return [[key, translateOperand(key, value)]]
    const place = join(path, key)
    if (value instanceof RegExp) throw new Error('Direct regex pattern format is not supported in LibSQL')
    // A bare list means one of these values: `{ tags: ['a', 'b'] }` becomes `{ tags: { $in: ['a',
    // 'b'] } }`.
    if (Array.isArray(value)) return [[place, { $in: value.map(toComparable) }]]
    if (!hasConditions(value)) return [[place, { $eq: toComparable(value) }]]
    // The field name is already the key here, so the inner call gets no path and its operators
    // stay as they are.
    if (Object.keys(value).some(isOperator)) return [[place, translateRecord(value)]]
    // The path goes along, so `{ a: { b: { c: 1 } } }` comes back as `{ 'a.b.c': { $eq: 1 } }` and
    // its entries join those of the outer record.
    return Object.entries(translateRecord(value, place))
  })
  return Object.fromEntries(entries)
}

function translateLogical(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(translateLogical)
  return hasConditions(value) ? translateRecord(value) : value
}

/**
 * List operators get a list even for a single value: `$in: 'a'` becomes `$in: ['a']`. An equality
 * with a list compares its JSON text, so `$eq: ['a', 'b']` becomes the string `["a","b"]`.
 */
function translateOperand(operator: string, value: unknown): unknown {
  if (LISTS.includes(operator) && !Array.isArray(value)) return [value]
  return BASIC.includes(operator) && Array.isArray(value) ? JSON.stringify(value) : value
}

/**
 * A Date turns into its ISO text, the form in which JSON metadata hold a time. Negative zero
 * becomes plain 0.
 */
function toComparable(value: unknown): unknown {
  if (value instanceof Date) return value.toISOString()
  return Object.is(value, -0) ? 0 : value
}

const join = (path: string, key: string) => (path ? `${path}.${key}` : key)
