import { jsonSchema, type Schema } from 'ai'
import { isRecord } from '../../../shared/records'

/** What a tool can be told in one field, as a JSON schema. */
export interface InputField {
  type: 'string' | 'number' | 'integer' | 'boolean' | 'array' | 'object'
  description?: string
  format?: 'uri'
  enum?: readonly string[]
  default?: string | number | boolean
  minimum?: number
  maximum?: number
  minLength?: number
  maxLength?: number
  minItems?: number
  maxItems?: number
  items?: InputField
  properties?: Record<string, InputField>
  required?: readonly string[]
  additionalProperties?: boolean
}

/**
 * The model reads ranges and lengths. A call that keeps the types but not the ranges is let through, as the tool brings
 * such values into range itself: that helps a model more than a refusal.
 */
export function toolInput<Input extends object>(
  properties: { [Key in keyof Required<Input>]: InputField },
  required: readonly (keyof Input & string)[],
  description?: string,
): Schema<Input> {
  const schema: InputField = {
    type: 'object',
    ...(description && { description }),
    properties,
    required,
    additionalProperties: false,
  }
  return jsonSchema<Input>(schema as Parameters<typeof jsonSchema>[0], {
    validate: value => {
      const input = withoutNulls(value)
      const problem = findWrongTypes(schema, input, 'input').next().value
      return problem ? { success: false, error: new TypeError(problem) } : { success: true, value: input as Input }
    },
  })
}

/** Some models write null for what they leave out. */
function withoutNulls(value: unknown): unknown {
  return isRecord(value) ? Object.fromEntries(Object.entries(value).filter(([, field]) => field !== null)) : value
}

function* findWrongTypes(wanted: InputField, value: unknown, name: string): Generator<string, undefined> {
  if (!isOfType[wanted.type](value)) yield `${name} must be of type ${wanted.type}`
  else if (wanted.enum && !wanted.enum.includes(String(value))) yield `${name} must be one of ${wanted.enum.join(', ')}`
  else if (Array.isArray(value) && wanted.items) {
    for (const [index, item] of value.entries()) yield* findWrongTypes(wanted.items, item, `${name}[${index}]`)
  } else if (isRecord(value)) {
    for (const [field, inner] of Object.entries(wanted.properties ?? {})) {
      if (value[field] !== undefined) yield* findWrongTypes(inner, value[field], `${name}.${field}`)
      else if (wanted.required?.includes(field)) yield `${name}.${field} is missing`
    }
  }
}

const isOfType: Record<InputField['type'], (value: unknown) => boolean> = {
  string: value => typeof value === 'string',
  number: value => typeof value === 'number',
  integer: value => typeof value === 'number',
  boolean: value => typeof value === 'boolean',
  array: Array.isArray,
  object: isRecord,
}
