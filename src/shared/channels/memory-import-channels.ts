import { channel } from './channel'

/** A fact that could become a memory. */
export interface LocalMemoryCandidate {
  id: string
  /** The agent whose notes it comes from. */
  source: 'codex' | 'claude'
  /** Of the file, as people read it. */
  displayPath: string
  content: string
}

export interface LocalMemoryScan {
  candidates: LocalMemoryCandidate[]
  /** Files that could not be read or held no fact. */
  skippedFiles: number
}

export const memoryImportChannels = {
  'agent-persona:scan-local-memories': channel<() => LocalMemoryScan>(),
}
