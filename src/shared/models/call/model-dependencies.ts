// What a model object needs of the process it runs in. Each process builds its own record.
import type { OAuthCredentials } from '../../providers/provider-records'

export interface ModelDependencies {
  storage: ModelStorage
  request: ModelRequests
  sentry: CrashReporter
  getRemoteConfig: () => RemoteConfig | Promise<RemoteConfig>
  /** Only where people can sign in to a provider. */
  oauth?: OAuthCredentialStore
  /** Absent counts as "desktop". */
  platformType?: PlatformType
}

export interface ModelStorage {
  /** Stores a data URL and gives its storage key. */
  saveImage: (kind: string, dataUrl: string) => Promise<string>
  /** A data URL or web address; the empty text when there is no such picture. */
  getImage: (storageKey: string) => Promise<string>
}

export interface ModelRequests {
  /** For the program's hosted service, whose errors have codes of their own. */
  fetchWithOptions: HostedServiceFetch
  /** For every other service. The page throws a status of failure as an `ApiError`, the main process returns it. */
  apiRequest: (request: ApiRequest) => Promise<Response>
}

export type PlatformType = 'desktop' | 'web' | 'mobile'

export type HostedServiceFetch = (
  url: string | URL | Request,
  init?: RequestInit,
  options?: {
    /** Attempts after the first. */
    retry?: number
    /** Failures that the service names become errors of their own. */
    parseParlaneRemoteError?: boolean
    /** A quarter of an hour, as models need it, unless something else is given. */
    silenceLimitMs?: number
  },
) => Promise<Response>

export interface ApiRequest {
  url: string
  method?: string
  headers?: Record<string, string>
  body?: RequestInit['body']
  signal?: AbortSignal
  /** Repeats after a failed connection; a status of failure is never repeated here. */
  retry?: number
  /** Past the rules of the page, which otherwise asks by itself. */
  useProxy?: boolean
}

export interface CrashReporter {
  captureException: (error: unknown) => void
  withScope: (callback: (scope: CrashReportScope) => void) => void
}

export interface CrashReportScope {
  setTag: (name: string, value: string) => void
  setExtra: (name: string, value: unknown) => void
}

export interface RemoteConfig {
  setting_parlaneai_first?: boolean
  /** For texts that the program asks for on its own. */
  fastModel?: { provider: string; model: string }
}

export interface OAuthCredentialStore {
  refreshCredential: (providerId: string, credential: OAuthCredentials) => Promise<OAuthCredentials>
  /** Done when it is on disk. People may have signed out or anew since the spent one was read: then that holds. */
  persistCredential: (providerId: string, credential: OAuthCredentials, spent: OAuthCredentials) => Promise<void>
  /** Takes away this one and no other. */
  clearCredential: (providerId: string, refused: OAuthCredentials) => Promise<void>
}
