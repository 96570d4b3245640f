/*
 * Checks that a missing provider is both thrown and reported, and that the report carries neutral
 * names where the ids are not generally known ones. The settings come from a store in a temporary
 * folder, opened before the tests run.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { sentry } from '../../crash-reports/crash-reports'
import { openStore } from '../../store/store'
import { getMergedSettings } from './create-model'

const folder = mkdtempSync(join(tmpdir(), 'parlane-model-'))
const store = openStore(folder, [new Uint8Array(32)])
afterAll(async () => {
  store.backups.stop()
  await store.settled()
  rmSync(folder, { recursive: true, maxRetries: 5 })
})

test.each([
  ['custom-provider-ann', 'letters-to-oslo', { providerId: 'custom', modelId: 'custom' }],
  ['openai', 'letters-to-oslo', { providerId: 'openai', modelId: 'custom' }],
])('a model of %s that has no settings is reported without names of people’s own', (provider, modelId, extras) => {
  // The extras belong to the scope of this one report, so they are compared while it is being
  // sent. A mismatch throws from inside the call, and the expected message below would then not
  // appear.
  const report = vi.spyOn(sentry, 'captureException').mockImplementation(() => {
    expect(sentry.current.extras).toEqual(extras)
  })
  expect(() => getMergedSettings(provider, modelId)).toThrow(`provider ${provider} not set`)
  expect(report).toHaveBeenCalledOnce()
  report.mockRestore()
})
