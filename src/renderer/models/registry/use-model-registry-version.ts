import { useSyncExternalStore } from 'react'
import { getRegistryVersion, subscribeRegistry } from '../../../shared/models/registry/model-registry'

/** For what a screen reads out of the catalogue of models: it changes when another catalogue takes its place. */
export function useModelRegistryVersion(): number {
  return useSyncExternalStore(subscribeRegistry, getRegistryVersion)
}
