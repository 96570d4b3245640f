// What holds for every built-in provider: a new one is asked here without a line of its own.
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { createWatchedDependencies } from '../../../../tests/services/model-dependencies'
import { type ModelService, startModelService } from '../../../../tests/services/model-service'
import { addresses } from '../../addresses'
import type { ProviderSettings } from '../../providers/provider-records'
import { isLocalHost } from '../../requests/local-host'
import { originOf } from '../connection'
import { getModel } from '../get-model'
import { MODEL_CREATORS } from './create-model'

/**
 * One value fills each credential field, so a search for this single string finds a leak whichever
 * field it came from.
 */
const SECRET = 'secret-0123456789'
const credentials: ProviderSettings = { apiKey: SECRET, accessKey: SECRET, secretKey: SECRET, sessionToken: SECRET }
const question = [{ role: 'user' as const, content: 'Well?' }]

/**
 * Set only once `beforeAll` has run, while the callback of `describe.each` runs earlier, when
 * tests are collected. So `createModel` may be called inside a test but not beside it.
 */
let service: ModelService
beforeAll(async () => {
  service = await startModelService({ key: SECRET })
})
afterAll(() => service.close())

/** The provider as somebody has it who gave nothing but a key. The stand-in answers in its place. */
function createModel(provider: string) {
  const { dependencies, sent } = createWatchedDependencies(service.origin)
  // The Azure creator takes its address from `endpoint`, and Parlane AI takes its key from
  // `serviceKey` instead of the provider's settings.
  const settings = { providers: { [provider]: { ...credentials, endpoint: service.origin } }, serviceKey: SECRET }
  return { model: getModel({ provider, modelId: 'm' }, settings, { uuid: 'test' }, dependencies), sent }
}

describe.each(Object.keys(MODEL_CREATORS))('%s', id => {
  test('answers, and is asked at an address that the program names', async () => {
    const { model, sent } = createModel(id)
    service.script('Yes.')
    expect((await model.chat(question, {})).contentParts).toEqual([{ type: 'text', text: 'Yes.' }])
    // The request for the list lands in `sent` as well, so its address is checked together with
    // that of the chat.
    await model.listModels?.()
    const known = Object.values(addresses).map(originOf)
    // Bedrock's host holds the region, so only its end can be compared. The leading dot demands a
    // true subdomain.
    const isNamed = (url: string) => known.includes(originOf(url)) || originOf(url).endsWith(`.${addresses.awsDomain}`)
    const asked = sent.map(({ url }) => url)
    expect(asked.filter(url => !isNamed(url) && !isLocalHost(url))).toEqual([])
    expect(asked.filter(url => url.includes(SECRET))).toEqual([])
  })

  test('shows no credential that an error quotes', async () => {
    const { model } = createModel(id)
    service.script({ status: 400, body: { error: { message: `Nobody knows ${SECRET}` } } })
    // The rejection becomes a value. Had the chat succeeded, its answer would land here and the
    // match below would fail.
    const error = await model.chat(question, {}).catch(error => error)
    expect(`${error.message} ${error.responseBody}`).toMatch(/Nobody knows \*{3}/)
  })
})
