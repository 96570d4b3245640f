/*
 * Filters that pick models by type or vision.
 */
import type { ProviderModelInfo } from '../../../../shared/providers/provider-records'
import type { ModelFilter } from '../../../models/lists/model-search'

/**
 * Compares exactly: a model without a type doesn't match 'chat'.
 */
export const isOfType =
  (type: ProviderModelInfo['type']): ModelFilter =>
  model =>
    model.type === type

export const hasVision: ModelFilter = ({ capabilities }) => capabilities?.includes('vision') ?? false
