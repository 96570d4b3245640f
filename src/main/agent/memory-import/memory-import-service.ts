/*
 * Answers one request with the memories found below the home folder, scanning anew each time.
 */
import { homedir } from 'node:os'
import type { Service } from '../../door/services'
import { scanLocalMemoryCandidates } from './scan-memories'

export function createMemoryImportService(): Service {
  return {
    name: 'memory import',
    answers: { 'agent-persona:scan-local-memories': () => scanLocalMemoryCandidates(homedir()) },
  }
}
