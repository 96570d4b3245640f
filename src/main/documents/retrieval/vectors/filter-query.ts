/*
 * Turns a metadata filter into a WHERE clause for SQLite and the values to bind to it.
 * `buildConditions` walks the entries: logical operators recurse into it, while a field goes to
 * `compareField`, which looks its operators up in `comparisons`. Each step returns SQL together
 * with its values, and these must stay in the order of the question marks. Only field paths and
 * fixed SQL enter the statement; operands are bound.
 */
import type { Value } from '../../../database/messages'
import { hasConditions, type MetadataFilter } from './filter-translator'

interface Condition {
  sql: string
  values: Value[]
}

/** The condition of a translated filter, over the column "metadata". */
export function buildFilterQuery(filter: MetadataFilter = {}): Condition {
  const { sql, values } = join(buildConditions(filter), ' AND ')
  // An empty filter gives empty SQL and no WHERE, so it selects every record.
  return { sql: sql && `WHERE ${sql}`, values }
}

const buildConditions = (filter: unknown) =>
  hasConditions(filter) ? Object.entries(filter).map(([key, value]) => buildCondition(key, value)) : []

function buildCondition(key: string, value: unknown): Condition {
  if (key === '$and' || key === '$or' || key === '$nor') return buildLogical(key, value)
  if (key === '$not') return negate(join(buildConditions(value), ' AND '))
  // An unknown key with '$' at this level ends up here too, and `pathOf` rejects it.
  return compareField(`json_extract(metadata, ${pathOf(key)})`, value)
}

/** The entries of all alternatives stand side by side. */
function buildLogical(operator: '$and' | '$or' | '$nor', alternatives: unknown): Condition {
  if (!Array.isArray(alternatives)) throw new Error(`${operator} requires a list`)
  const conditions = alternatives.flatMap(buildConditions)
  // Without conditions, '$or' matches nothing, while '$and' and '$nor' match everything.
  if (!conditions.length) return { sql: operator === '$or' ? 'false' : 'true', values: [] }
  const joined = join(conditions, operator === '$and' ? ' AND ' : ' OR ')
  return operator === '$nor' ? negate(joined) : wrap(joined)
}

function compareField(field: string, value: unknown): Condition {
  if (!hasConditions(value)) return { sql: `${field} = ?`, values: [toValue(value)] }
  return wrap(join(compareAll(field, value), ' AND '))
}

const compareAll = (field: string, operands: MetadataFilter) =>
  Object.entries(operands).map(([operator, operand]) => compare(field, operator, operand))

function compare(field: string, operator: string, operand: unknown): Condition {
  if (operator === '$not' && hasConditions(operand)) return negate(join(compareAll(field, operand), ' AND '))
  // Looks at own keys only, or a name such as 'constructor' would find an inherited function.
  const build = Object.hasOwn(comparisons, operator) ? comparisons[operator] : undefined
  if (!build) throw new Error(`Invalid operator: ${operator}`)
  return build(field, operand)
}

/** `field` is whatever SQL gives the value. One that holds a list is compared by its elements. */
const comparisons: Record<string, (field: string, operand: unknown) => Condition> = {
  // In SQL a comparison with NULL is never true, so null needs a test of its own. The operand is
  // therefore bound twice.
  $eq: (field, operand) => ({
    sql: `CASE WHEN ? IS NULL THEN ${field} IS NULL ELSE ${field} = ? END`,
    values: [toValue(operand), toValue(operand)],
  }),
  $ne: (field, operand) => ({
    sql: `CASE WHEN ? IS NULL THEN ${field} IS NOT NULL ELSE ${field} != ? END`,
    values: [toValue(operand), toValue(operand)],
  }),
  $gt: compareNumbers('>'),
  $gte: compareNumbers('>='),
  $lt: compareNumbers('<'),
  $lte: compareNumbers('<='),
  $in: (field, operand) => isAmong(field, toList(operand), ''),
  $nin: (field, operand) => isAmong(field, toList(operand), 'NOT '),
  $all(field, operand) {
    const list = toList(operand)
    if (!list.length) return { sql: '1 = 0', values: [] }
    // Looks for a wanted value that the field lacks. For ['a', 'b'] and a field holding ['a',
    // 'c'], it finds 'b', so the record does not match.
    const missing = `SELECT 1 FROM json_each(?) WHERE value NOT IN (SELECT value FROM json_each(${field}))`
    return { sql: ifList(field, `NOT EXISTS (${missing})`), values: [JSON.stringify(list)] }
  },
  $elemMatch(field, operand) {
    // Keys with '$' compare the element itself; others name a field inside it, so the elements
    // must then be objects.
    const conditions = Object.entries(operand as MetadataFilter).map(([key, value]) =>
      key.startsWith('$')
        ? compare('element.value', key, value)
        : compareField(`json_extract(element.value, ${pathOf(key)})`, value),
    )
    const { sql, values } = join(conditions, ' AND ')
    return { sql: ifList(field, `EXISTS (SELECT 1 FROM json_each(${field}) AS element WHERE ${sql})`), values }
  },
  $exists: field => ({ sql: `${field} IS NOT NULL`, values: [] }),
  $size: (field, operand) => ({ sql: ifList(field, `json_array_length(${field}) = ?`), values: [toValue(operand)] }),
  $contains(field, operand) {
    if (Array.isArray(operand)) return { sql: ifList(field, hasOneOf(field)), values: [JSON.stringify(operand)] }
    if (typeof operand !== 'string') return { sql: `${field} = ?`, values: [toValue(operand)] }
    const sql = `lower(${field}) LIKE '%' || lower(?) || '%' ESCAPE '\\'`
    // The wildcards of LIKE are escaped to match literally: '50%' is bound as '50\%'.
    return { sql, values: [operand.replace(/[%_\\]/g, '\\$&')] }
  },
}

/**
 * The cast makes a number stored as text compare as a number: '10' is above 9, though as text it
 * would sort before it.
 */
function compareNumbers(sign: string) {
  return (field: string, operand: unknown) => ({
    sql: `CAST(${field} AS NUMERIC) ${sign} ?`,
    values: [toValue(operand)],
  })
}

function isAmong(field: string, list: unknown[], not: '' | 'NOT '): Condition {
  if (!list.length) return { sql: not ? '1 = 1' : '1 = 0', values: [] }
  const marks = list.map(() => '?').join(',')
  // Both branches stand in the statement, so both need their values: first the list as JSON for a
  // field that is a list, then one by one for a single value. [1, 2] gives three marks and three
  // values.
  return {
    sql: ifList(field, `${not}${hasOneOf(field)}`, `${field} ${not}IN (${marks})`),
    values: [JSON.stringify(list), ...list.map(toValue)],
  }
}

const hasOneOf = (field: string) =>
  `EXISTS (SELECT 1 FROM json_each(${field}) AS item WHERE item.value IN (SELECT value FROM json_each(?)))`

/**
 * `json_valid` comes first, because `json_type` fails on text that is not JSON, such as a plain
 * word taken from a field.
 */
const ifList = (field: string, sql: string, otherwise = 'false') =>
  `(CASE WHEN json_valid(${field}) AND json_type(${field}) = 'array' THEN ${sql} ELSE ${otherwise} END)`

/** Where a field lies in the record. Its name becomes part of the statement. */
function pathOf(key: string): string {
  if (!key) throw new Error('Field key cannot be empty')
  const segments = key.split('.')
  // A path is written into the SQL and not bound, so each segment may hold only letters, digits
  // and underscores, 63 at most, and no leading digit. 'a.b' becomes '$."a"."b"'.
  const bad = segments.find(segment => !/^[a-zA-Z_][a-zA-Z0-9_]{0,62}$/.test(segment))
  if (bad !== undefined) throw new Error(`Invalid field key segment: ${bad} in ${key}`)
  return `'$.${segments.map(segment => `"${segment}"`).join('.')}'`
}

function join(conditions: readonly Condition[], separator: string): Condition {
  return {
    sql: conditions.map(({ sql }) => sql).join(separator),
    values: conditions.flatMap(({ values }) => values),
  }
}

const wrap = ({ sql, values }: Condition) => ({ sql: `(${sql})`, values })
const negate = ({ sql, values }: Condition) => ({ sql: `NOT (${sql})`, values })
const toList = (operand: unknown): unknown[] => (Array.isArray(operand) ? operand : [operand])
/**
 * Objects and lists are bound as JSON text, the form in which `json_extract` returns them. Null
 * stays null.
 */
const toValue = (value: unknown) =>
  (typeof value === 'object' && value !== null ? JSON.stringify(value) : value) as Value
