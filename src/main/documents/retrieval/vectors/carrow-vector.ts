import { getLogger } from '../../../logging/logger'
import { CarrowError, type ErrorCategory } from './carrow-error'

export interface IndexDescription {
  dimension: number
  /** How many records it holds. */
  count: number
  metric: string
}

const log = getLogger('vectors')

/** What all stores of vectors have in common. */
export abstract class CarrowVector {
  abstract describeIndex(index: { indexName: string }): Promise<IndexDescription>

  /** For stores that may not leave an index as it is when another one is asked for. Fails when its vectors are longer or shorter. */
  async validateExistingIndex(indexName: string, dimension: number, metric: string): Promise<void> {
    const fail = (id: string, category: ErrorCategory, problem: string, details = {}, cause?: unknown): never => {
      const text = `Index "${indexName}" already exists${problem}`
      const definition = { domain: 'CARROW_VECTOR', category, details: { indexName, ...details }, text } as const
      const error = new CarrowError({ id: `VECTOR_VALIDATE_INDEX_${id}`, ...definition }, cause)
      log.error(error.toString())
      throw error
    }
    const existing = await this.describeIndex({ indexName }).catch(error =>
      fail('FETCH_FAILED', 'SYSTEM', ', but failed to fetch index info for dimension check.', {}, error),
    )
    const { dimension: existingDim } = existing
    if (!existingDim) fail('NO_DIMENSION', 'SYSTEM', ', but could not retrieve its dimensions for validation.')
    if (existingDim !== dimension) {
      const problem = ` with ${existingDim} dimensions, but ${dimension} dimensions were requested`
      fail('DIMENSION_MISMATCH', 'USER', problem, { existingDim, requestedDim: dimension })
    }
    if (existing.metric === metric) return
    log.warn(
      `Attempted to create index with metric "${metric}", but index already exists with metric "${existing.metric}". To use a different metric, delete and recreate the index.`,
    )
  }
}
