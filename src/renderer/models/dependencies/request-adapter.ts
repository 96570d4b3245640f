import type { ApiRequest, HostedServiceFetch, ModelRequests } from '../../../shared/models/call/model-dependencies'
import type { ApiRequestClient } from '../request/api-request'

/** Requests to providers go through the page's request layer, those to the hosted service through its own function. */
export class RendererRequestAdapter implements ModelRequests {
  constructor(
    readonly fetchWithOptions: HostedServiceFetch,
    private readonly client: ApiRequestClient,
  ) {}

  apiRequest({ url, method, headers = {}, body, ...options }: ApiRequest): Promise<Response> {
    return method === 'POST' ? this.client.post(url, headers, body, options) : this.client.get(url, headers, options)
  }
}
