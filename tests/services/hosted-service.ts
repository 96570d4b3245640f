// Stands in for the hosted service of Parlane's maker: accounts, lists of models, and a gateway for each format.
import { mapValues } from 'es-toolkit'
import { drawPicture } from './draw-picture'
import { type ModelService, type ModelServiceOptions, type OtherAnswer, startModelService } from './model-service'
import { createPictureTasks, type PictureTasks } from './picture-tasks'
import { listPublishedCopilots, listTags } from './published-copilots'
import type { RequestBody } from './wire-formats/wire-format'

/** Signs everybody in. */
export const LOGIN_CODE = '246810'

/**
 * What a test holds and changes while the service runs. The handlers read `interfere`,
 * `remoteConfig`, `announcement` and `tokens` from this object at the time of a request, so a new
 * value counts at once. `pages` and `pictures` are captured apart from it: change the map in
 * place, since assigning another one changes no answer.
 */
export interface HostedService extends ModelService {
  /** All addresses for the program's environment. */
  env: Record<string, string>
  /** The key of every account: models, search and parsing ask for it. */
  serviceKey: string
  /** Every token that was given out so far. Whoever has one finds it nowhere in the clear. */
  tokens: string[]
  /** From now on the access tokens that are out count no more; their refresh tokens do. */
  expireAccess(): void
  /** From now on no token counts. */
  revoke(): void
  /** Refuses a request before anything else looks at it. */
  interfere: (path: string) => OtherAnswer | undefined | Promise<OtherAnswer | undefined>
  /** The published pages by their names. One that is taken out is lost. */
  pages: Map<string, string>
  /**
   * Asked about a path before the published pages and the table of answers are.
   */
  pictures: PictureTasks
  /** From now on the keys for publishing that are out count no more. */
  refusePublishKeys(): void
  /** What the service answers for a key of its configuration. */
  remoteConfig: Record<string, unknown>
  /**
   * Null until a test sets it, and then sent as it is: the answer is a success whose data is null.
   */
  announcement: { markdown: string; buttons: { label: string; url: string }[] } | null
}

type Capability = 'vision' | 'tool_use' | 'reasoning'
/**
 * Has to stand above `HOSTED_MODELS`, which calls it while the module loads. The first of `more`
 * becomes the description; without one it is empty.
 */
const model = (
  modelId: string,
  modelName: string,
  apiStyle: string | undefined,
  costLevel: string,
  ...more: string[]
) => {
  const capabilities: Capability[] = ['tool_use', 'reasoning', 'vision']
  const [description = ''] = more
  return { modelId, modelName, apiStyle, type: 'chat', contextWindow: 200_000, capabilities, costLevel, description }
}

/** One for each gateway. */
export const HOSTED_MODELS = [
  model('claude-opus-5', 'Claude Opus 5', 'anthropic', 'high', 'Thinks long and writes well.'),
  model('gpt-6.1-sol', 'GPT-6.1 Sol', 'openai-responses', 'medium', 'Good at everything.'),
  model('gemini-3.1-pro-preview', 'Gemini 3.1 Pro', 'google', 'medium', 'Reads long files.'),
  model('qwen3.8-flash', 'Qwen3.8 Flash', undefined, 'low', 'Answers at once.'),
  model('deepseek-v4.1-flash', 'DeepSeek V4.1 Flash', undefined, 'low', 'Thinks for little money.'),
]

const IMAGE_MODELS = [{ modelId: 'brush-2', modelName: 'Brush 2', type: 'image' }]

/** What it knows of other services. */
const IMAGE_MODELS_OF_OTHERS: Record<string, object[]> = {
  openai: [{ modelId: 'gpt-image-2', modelName: 'GPT Image 2', type: 'image' }],
  gemini: [{ modelId: 'gemini-3.1-flash-image', modelName: 'Nano Banana 2', type: 'image' }],
}

/**
 * Keeps all state in the maps below, so two services in one test share no accounts or pages. The
 * handlers mention `models` and `service` before these exist, which works because they run when a
 * request comes, and callers learn the address from the returned object.
 */
export async function startHostedService(options: Omit<ModelServiceOptions, 'other'> = {}): Promise<HostedService> {
  // The model service gets the same key further down, so the one that a profile hands out is the
  // one that requests for models must carry.
  const serviceKey = options.key ?? `hosted-${crypto.randomUUID()}`
  // The access tokens that count, each with its account. A token expires by leaving this map.
  const sessions = new Map<string, { email: string; refreshToken: string }>()
  // Apart from the sessions, so that access can expire while refreshing still works.
  const refreshTokens = new Map<string, string>()
  const pages = new Map<string, string>()
  const publishKeys = new Set<string>()
  // A function and not the address itself: `models` is assigned further down, and reading it here
  // would throw.
  const pictures = createPictureTasks(() => models.origin)

  // Adds a new pair and leaves earlier ones of the same account valid. The random ends keep two
  // sign-ins with one email apart.
  const signIn = (email: string) => {
    // Its middle names the account, as in tokens of this kind.
    const accessToken = `access.${btoa(JSON.stringify({ email }))}.${crypto.randomUUID()}`
    const refreshToken = `refresh-${crypto.randomUUID()}`
    sessions.set(accessToken, { email, refreshToken })
    refreshTokens.set(refreshToken, email)
    service.tokens.push(accessToken, refreshToken)
    return { accessToken, refreshToken }
  }

  // Keyed by the exact path. A handler sees the body and the headers but not the method, and a
  // path without an entry gives undefined.
  const answers: Record<
    string,
    (request: { body: RequestBody; headers: NodeJS.Dict<string | string[]> }) => OtherAnswer
  > = {
    '/api/auth/send_email_login_code': ({ body }) =>
      String(body.email).startsWith('closed@') ? refuse(403, 'account_unavailable') : data({ result: 'sent' }),
    '/api/auth/login_or_signup_with_email_code'({ body }) {
      // There is no list of accounts: any email that comes with the right code gets tokens.
      if (body.code !== LOGIN_CODE) return refuse(400, 'invalid_verification_code')
      const { accessToken, refreshToken } = signIn(String(body.email))
      return data({ access_token: accessToken, refresh_token: refreshToken })
    },
    /** Each refresh token counts once. */
    '/api/auth/token_refresh'({ headers }) {
      // A missing header becomes the text "undefined", which is no key of the map, so it ends in
      // the same 401 as a spent token.
      const spent = String(headers['x-parlane-refresh-token'])
      const email = refreshTokens.get(spent)
      // Taken out before the new pair is made, so a second request with the same token finds no
      // email.
      refreshTokens.delete(spent)
      if (!email) return refuse(401, 'invalid_token')
      const { accessToken, refreshToken } = signIn(email)
      // The new pair travels in the headers here, while the login puts it into the body.
      return { body: {}, headers: { 'x-parlane-access-token': accessToken, 'x-parlane-refresh-token': refreshToken } }
    },
    '/api/user/profile'({ headers }) {
      // Node gives header names in lower case, so they are looked up that way.
      const session = sessions.get(String(headers['x-parlane-access-token']))
      return session ? data({ email: session.email, service_key: serviceKey }) : refuse(401, 'invalid_token')
    },
    '/api/auth/web_auth_token/generate': ({ headers }) =>
      sessions.has(String(headers['x-parlane-access-token']))
        ? data({ web_auth_token: `once-${crypto.randomUUID()}` })
        : refuse(401, 'invalid_token'),
    '/api/model_manifest'({ body }) {
      // With "openai" the answer holds no chat models and one image model. A provider that is
      // missing or not in the table gets the service's own lists.
      const others = IMAGE_MODELS_OF_OTHERS[String(body.aiProvider)]
      return data(
        others
          ? { groupName: body.aiProvider, models: [], imageModels: others }
          : { groupName: 'ParlaneAI', models: HOSTED_MODELS, imageModels: IMAGE_MODELS },
      )
    },
    '/api/parlane_ai/model_list': () =>
      data({
        provider: { id: 'parlane-ai', name: 'ParlaneAI' },
        groups: [
          { id: 'advanced', modelIds: HOSTED_MODELS.slice(0, 3).map(({ modelId }) => modelId) },
          { id: 'basic', modelIds: HOSTED_MODELS.slice(3).map(({ modelId }) => modelId) },
        ],
        models: Object.fromEntries(HOSTED_MODELS.map(model => [model.modelId, model])),
        imageModels: IMAGE_MODELS,
      }),
    '/api/loftwell/issue-key'({ headers }) {
      // Publishing takes two steps: an access token buys a key here, and the key opens
      // `/v1/sites/inline`.
      if (!sessions.has(String(headers['x-parlane-access-token']))) return refuse(401, 'invalid_token')
      const key = `page-${crypto.randomUUID()}`
      publishKeys.add(key)
      // Listed with the sign-in tokens, so a search for secrets in the clear covers publishing
      // keys too.
      service.tokens.push(key)
      return { body: { lw_key: key } }
    },
    /** The service that publishes pages, each at an address of its own. */
    '/v1/sites/inline'({ body, headers }) {
      if (!publishKeys.has(String(headers.authorization).replace('Bearer ', ''))) return refuse(401, 'unauthorized')
      // A slug in the request means replacing a page, so it must still be in the map. After a test
      // takes the page out, the program gets 404 and has to publish anew without a slug.
      if (body.slug && !pages.has(String(body.slug))) return refuse(404, 'slug_not_owned')
      const slug = String(body.slug ?? `page-${crypto.randomUUID().slice(0, 8)}`)
      pages.set(slug, String(body.html))
      // The address leads back to this service, where `other` serves the same map. The visibility
      // is repeated to the caller but not kept.
      return { body: { site: { slug, url: `${models.origin}/pages/${slug}`, visibility: body.visibility } } }
    },
    '/api/files/generate-upload-url': ({ body }) => data({ url: `${models.origin}/upload`, filename: body.filename }),
    '/upload': () => ({ body: {} }),
    '/api/files/create': ({ body }) => data({ uuid: 'file', content: `The service has read ${body.filename}.` }),
    '/api/dialog_config': () => data(service.announcement),
    '/api/system_copilots/list': ({ body }) => listPublishedCopilots(body),
    '/api/system_copilots/record_usage': () => ({ body: {} }),
    '/api/report_content': () => ({ body: {} }),
    '/api/session_rag/config': () => data({ capabilities: { session_attachment_embedding: true }, models: {} }),
    '/api/tool/web-search': ({ body, headers }) =>
      headers.authorization === serviceKey
        ? data({
            links: [
              { title: `About ${body.query}`, url: 'https://harbour.example/', content: 'High tide is at 14:07.' },
            ],
          })
        : refuse(401, 'license_key_required'),
    '/api/links/parse': ({ body }) =>
      data({ uuid: 'page', title: `Page ${body.url}`, content: 'High tide is at 14:07.' }),
  }

  const models = await startModelService({
    ...options,
    key: serviceKey,
    // The order decides who answers: `interfere`, the configuration, tags, drawn pictures, picture
    // tasks, pages and last the table. If none knows the path, the result is undefined.
    async other({ path, body, headers }) {
      // Awaited, so a test can also hold a request back for a while before it lets it through.
      const refusal = await service.interfere(path)
      if (refusal) return refusal
      // `/api/remote_config/setting_parlaneai_first` gives the key `setting_parlaneai_first`, and
      // the answer is an object with that one key.
      const configKey = /^\/api\/remote_config\/(.+)/.exec(path)?.[1]
      if (configKey) return data({ [configKey]: service.remoteConfig[configKey] })
      if (path.startsWith('/api/system_copilots/tags/')) return listTags()
      if (path.startsWith('/made/')) return { type: 'image/png', body: Buffer.from(drawPicture(path), 'base64') }
      const task = pictures.answer(path, body)
      if (task) return task
      // `/pages/page-1a2b3c4d` becomes `page-1a2b3c4d`. Another path stays whole with its leading
      // slash, so it matches no slug made here and falls through to the table.
      const page = pages.get(path.replace('/pages/', ''))
      // Compared with undefined, so that a page with empty HTML is still served as a page.
      return page === undefined ? answers[path]?.({ body, headers }) : { body: page, type: 'text/html; charset=utf-8' }
    },
  })
  // The zeros in `env` are thrown away: the names matter, and each gets the one address of this
  // server.
  const service: HostedService = {
    ...models,
    env: mapValues(
      { PARLANE_API_ORIGIN: 0, PARLANE_SITE_ORIGIN: 0, PARLANE_LINK_FETCH_ORIGIN: 0, PARLANE_LOFTWELL_API_ORIGIN: 0 },
      () => models.origin,
    ),
    serviceKey,
    tokens: [],
    // The refresh tokens stay, so the program can get a new pair without signing in again.
    expireAccess: () => sessions.clear(),
    // Both maps must go: with the refresh tokens left, the program would simply fetch a new pair.
    // Publishing keys have a set of their own and are not touched.
    revoke() {
      sessions.clear()
      refreshTokens.clear()
    },
    pages,
    pictures,
    // Sessions stay, so a signed-in program can ask for a new key and go on.
    refusePublishKeys: () => publishKeys.clear(),
    interfere: () => undefined,
    remoteConfig: { setting_parlaneai_first: false },
    announcement: null,
  }
  return service
}

const data = (value: unknown): OtherAnswer => ({ body: { success: true, data: value } })

/**
 * Also of use in `interfere`: `refuse(401, 'invalid_token')` looks like the service's own refusal.
 */
export const refuse = (status: number, code: string): OtherAnswer => ({ status, body: { error: { code } } })
