import type { HostedModelList } from '../../../models/lists/hosted-models'

/** Stands in until the catalogue of the hosted service is fetched: there is none. */
export function useHostedModelList(): HostedModelList | undefined {
  return undefined
}
