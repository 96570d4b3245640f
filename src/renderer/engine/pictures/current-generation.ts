// Which pictures are being made, and which ones the page for pictures shows. One request runs at a time.
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { refreshHistory } from './picture-records'

interface ImageGenerationState {
  /** The record whose pictures are being made. */
  currentGeneratingId: string | null
  /** The record that the page for pictures shows. */
  currentRecordId: string | null
}

export const imageGenerationStore = createStore<ImageGenerationState>(() => ({
  currentGeneratingId: null,
  currentRecordId: null,
}))

export const useCurrentGeneratingId = () => useStore(imageGenerationStore, state => state.currentGeneratingId)
export const useCurrentRecordId = () => useStore(imageGenerationStore, state => state.currentRecordId)

export function setCurrentRecordId(currentRecordId: string | null): void {
  imageGenerationStore.setState({ currentRecordId })
}

/** One time that pictures are made for a record. */
export interface PictureRun {
  readonly recordId: string
  readonly signal: AbortSignal
}

let current: { run: PictureRun; controller: AbortController } | undefined

/** Fails while another one runs. Whoever begins one has to end it. */
export function beginRun(recordId: string): PictureRun {
  if (current) throw new Error('Another image is being generated. Please wait.')
  const controller = new AbortController()
  const run = { recordId, signal: controller.signal }
  current = { run, controller }
  imageGenerationStore.setState({ currentGeneratingId: recordId })
  return run
}

/** One that was cancelled may end late, when the next has begun. */
export function endRun(run: PictureRun): void {
  if (current?.run === run) {
    current = undefined
    imageGenerationStore.setState({ currentGeneratingId: null })
  }
  refreshHistory()
}

/** The service goes on with what it has accepted, which can be resumed. */
export function cancelGeneration(): void {
  if (!current) return
  current.controller.abort()
  endRun(current.run)
}
