import type { LongFileStatus } from '../../../../shared/long-files/requests'
import type { Tone } from '../mark'

export const STATUSES = [
  ['pending', 'gray'],
  ['indexing', 'brand'],
  ['ready', 'success'],
  ['failed', 'error'],
] as const satisfies readonly (readonly [LongFileStatus, Tone])[]

export const toneOf = (status: string): Tone => STATUSES.find(([name]) => name === status)?.[1] ?? 'gray'
