// What a new record has in each field, read from its schema, so that no default stands twice.
import { z } from 'zod'

interface WithInitialValue<Value> {
  initialValue: Value | (() => Value)
}

/**
 * For a field that new records fill otherwise than with what its schema puts in the place of a missing or unreadable
 * value. Lists and records come from a function, so that no two new records share one.
 */
export function initially<Schema extends z.ZodType>(
  schema: Schema,
  initialValue: z.output<Schema> | (() => z.output<Schema>),
): Schema & WithInitialValue<z.output<Schema>> {
  return Object.assign(schema, { initialValue })
}

/** A required field for which nothing was found is undefined here, and the type of the whole record refuses that. */
type InitialValue<Schema> =
  Schema extends WithInitialValue<infer Value>
    ? Value
    : Schema extends z.ZodDefault | z.ZodCatch
      ? z.output<Schema>
      : Schema extends z.ZodObject<infer Shape>
        ? InitialRecord<Shape>
        : undefined
type InitialRecord<Shape> = { [Name in keyof Shape]: InitialValue<Shape[Name]> }

/** Fields without a value are left out. */
export function createInitialRecord<Shape extends z.ZodRawShape>(schema: z.ZodObject<Shape>): InitialRecord<Shape> {
  const fields = Object.entries(schema.shape).map(([name, field]) => [name, createInitialValue(field)])
  // The type follows the same rules as the function below.
  return Object.fromEntries(fields.filter(([, value]) => value !== undefined)) as InitialRecord<Shape>
}

const UNREADABLE = { value: undefined, input: undefined, issues: [], error: { issues: [] } }

function createInitialValue(field: unknown): unknown {
  if (hasInitialValue(field)) {
    const { initialValue } = field
    return typeof initialValue === 'function' ? initialValue() : initialValue
  }
  if (field instanceof z.ZodDefault) return field.def.defaultValue
  if (field instanceof z.ZodCatch) return field.def.catchValue(UNREADABLE)
  return field instanceof z.ZodObject ? createInitialRecord(field) : undefined
}

function hasInitialValue(field: unknown): field is WithInitialValue<unknown> {
  return typeof field === 'object' && field !== null && 'initialValue' in field
}
