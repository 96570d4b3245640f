import { randomUUID } from 'node:crypto'
import { platform } from 'node:os'
import { version } from '../../../../package.json'
import type { ModelDependencies } from '../../../shared/models/call/model-dependencies'
import { openConnection } from '../../../shared/models/connection'
import { createAfetch } from '../../../shared/models/hosted-service'
import { sentry } from '../../crash-reports/crash-reports'
import { prepareFetch } from '../../network/network'

/** Requests of this process to the hosted service. */
export const createMainAfetch = () =>
  createAfetch({ type: 'desktop', platform: process.platform, os: platform(), version })

/** What the models of knowledge bases get: requests of this process, and pictures that live as long as the model. */
export async function createModelDependencies(): Promise<ModelDependencies> {
  await prepareFetch()
  const images = new Map<string, string>()
  return {
    storage: {
      async saveImage(prefix, data) {
        const key = `parlane_${prefix}_${randomUUID()}`
        images.set(key, data.startsWith('data:') ? data : `data:image/png;base64,${data}`)
        return key
      },
      getImage: async key => images.get(key) ?? '',
    },
    request: {
      fetchWithOptions: createMainAfetch(),
      apiRequest: ({ url, method = 'GET', headers, body, signal }) =>
        openConnection({ url, headers, signal }, init => fetch(url, { method, headers, body, ...init })),
    },
    sentry,
    getRemoteConfig: () => Promise.reject(new Error('Not implemented')),
  }
}
