// Pictures that people have chosen for the next request. No record names them yet, so they are held here, and neither the
// clean-up of files nor a deleted record takes one away.
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { MAX_REFERENCE_IMAGES } from '../../core/images/image-creator'
import { getLogger } from '../../platform/logging/logger'
import { storage } from '../../platform/storage'
import { holdBlobsOfForm } from '../../platform/storage/recent-blob-writes'
import { StorageKeyGenerator } from '../../platform/storage/storage-keys'

const log = getLogger('image-references')

export interface ChosenReference {
  /** Of a blob, or the address of a picture. */
  storageKey: string
  /** It was picked for this request alone, and goes with it. */
  isTempUpload: boolean
  /** The record that it was made for. */
  sourceRecordId?: string
}

const store = createStore<{ references: readonly ChosenReference[] }>(() => ({ references: [] }))
let release = () => {}

function setReferences(references: readonly ChosenReference[]): void {
  const releaseLast = release
  release = holdBlobsOfForm(new Set(references.map(({ storageKey }) => storageKey)))
  releaseLast()
  store.setState({ references })
}

export const useChosenReferences = () => useStore(store, ({ references }) => references)
export const getChosenReferences = () => store.getState().references

/** Nothing happens when there are as many as a request can hold. */
export function addReference(reference: ChosenReference): void {
  const references = getChosenReferences()
  if (references.length < MAX_REFERENCE_IMAGES) setReferences([...references, reference])
}

/** Stores a picture that people have picked. Rejects when it can't be stored. */
export async function addUploadedReference(dataUrl: string): Promise<void> {
  const storageKey = StorageKeyGenerator.picture('image-creator-ref')
  await storage.setBlob(storageKey, dataUrl)
  addReference({ storageKey, isTempUpload: true })
}

export function removeReference(storageKey: string): void {
  replaceReferences(getChosenReferences().filter(reference => reference.storageKey !== storageKey))
}

/** What was picked for the old list alone is deleted. */
export function replaceReferences(references: readonly ChosenReference[]): void {
  const before = getChosenReferences()
  setReferences(references)
  const kept = new Set(references.map(({ storageKey }) => storageKey))
  for (const { storageKey, isTempUpload } of before) {
    if (!isTempUpload || kept.has(storageKey)) continue
    storage.delBlob(storageKey).catch(error => log.warn('Failed to delete temp reference image blob:', error))
  }
}

/** Empties the list for a request that is about to begin. Whoever fails to begin it puts them back. */
export function takeReferences(): { references: readonly ChosenReference[]; putBack(): void } {
  const references = getChosenReferences()
  setReferences([])
  return {
    references,
    putBack: () => setReferences([...references, ...getChosenReferences()].slice(0, MAX_REFERENCE_IMAGES)),
  }
}
