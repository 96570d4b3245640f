import { expect, test } from 'vitest'
import { z } from 'zod'
import { SettingsSchema } from '../../shared/settings/settings'
import { hasPlainSecret } from './secret-fields'

const SOUNDS_SECRET = /(?<!avatar|image)key$|token|secret|password|credential/i
/** The address of the page where people get a key, and a mark that changes with a switch. */
const NO_SECRETS = ['customProviders.urls.apiKey', 'memoryStateToken']

/** For each text that the schema allows its place, and the smallest record that holds it. */
function* findTexts(schema: unknown): Generator<[place: string[], record: unknown]> {
  if (schema instanceof z.ZodString) yield [[], 'in clear']
  else if (schema instanceof z.ZodObject) {
    for (const [name, field] of Object.entries(schema.shape)) {
      for (const [place, value] of findTexts(field)) yield [[name, ...place], { [name]: value }]
    }
  } else if (schema instanceof z.ZodArray)
    for (const [place, value] of findTexts(schema.element)) yield [place, [value]]
  else if (schema instanceof z.ZodRecord)
    for (const [place, value] of findTexts(schema.valueType)) yield [place, { any: value }]
  else if (schema instanceof z.ZodUnion) for (const option of schema.options) yield* findTexts(option)
  else if (schema instanceof z.ZodPipe) yield* findTexts(schema.out)
  else if (schema instanceof z.ZodType && 'unwrap' in schema) yield* findTexts((schema as z.ZodOptional).unwrap())
}

test('no setting that is named like a secret is written in clear', () => {
  const secrets = [...findTexts(SettingsSchema)].filter(([place]) => SOUNDS_SECRET.test(place.at(-1) ?? ''))
  const inClear = secrets.filter(([, settings]) => !hasPlainSecret({ settings })).map(([place]) => place.join('.'))
  expect(inClear.sort()).toEqual(NO_SECRETS)
})
