/*
 * Checks how the built-in models are laid over a catalogue: missing ones are added, known ones
 * win, and one model gains vision. Several checks use `toBe`, because `applyRegistryOverlays` also
 * promises to hand back the same objects where nothing changes.
 */
import { expect, test } from 'vitest'
import { MODELS_DEV_SNAPSHOT } from './models-dev-snapshot'
import {
  applyRegistryOverlays,
  DEEPSEEK_COMPATIBILITY_MODELS,
  LEGACY_CLAUDE_MODELS,
  REGISTRY_OVERLAYS,
} from './registry-overlays'

const seeing = DEEPSEEK_COMPATIBILITY_MODELS['deepseek-v4-flash-vision-exp']!

test('a catalogue gains the models that it lacks, after its own', () => {
  expect(applyRegistryOverlays({})).toEqual(REGISTRY_OVERLAYS)
  const opus = { ...LEGACY_CLAUDE_MODELS['claude-3-opus-20240229']!, costInput: 1 }
  const catalogue = { claude: { [opus.modelId]: opus }, openai: {} }
  const { claude, openai, deepseek } = applyRegistryOverlays(catalogue)
  expect(Object.keys(claude!)).toEqual([opus.modelId, 'claude-3-haiku-20240307', 'claude-3-sonnet-20240229'])
  expect(claude?.[opus.modelId]).toBe(opus)
  expect(openai).toBe(catalogue.openai)
  expect(deepseek).toEqual(DEEPSEEK_COMPATIBILITY_MODELS)
  // The catalogue passed in must not have been altered.
  expect(catalogue).toEqual({ claude: { [opus.modelId]: opus }, openai: {} })
})

test('one model sees whatever the catalogue says, and keeps the rest of its record', () => {
  // Price and status differ from the overlay's 0.14 and 'beta', so the test would notice if the
  // overlay's record replaced the known one.
  const blind = { ...seeing, capabilities: ['tool_use', 'reasoning'] as const, costInput: 9, status: undefined }
  const { deepseek } = applyRegistryOverlays({ deepseek: { [seeing.modelId]: blind } })
  expect(deepseek).toEqual({ [seeing.modelId]: { ...blind, capabilities: ['tool_use', 'reasoning', 'vision'] } })
})

test('a catalogue that lacks nothing stays the same object', () => {
  // The first pass fills whatever the snapshot lacks, so the second has nothing to add, whichever
  // models the snapshot holds.
  const complete = applyRegistryOverlays(MODELS_DEV_SNAPSHOT)
  expect(applyRegistryOverlays(complete)).toBe(complete)
})
