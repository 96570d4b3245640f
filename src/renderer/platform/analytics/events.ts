// Every event of use, with the function that makes its fields. They hold fixed words, coarse numbers, and names that come
// with the program: what people wrote, named or stored has no way in.
import type { KnowledgeBaseProviderMode } from '../../../shared/knowledge-base/requests'
import { normalizePlausibleModel, normalizePlausibleProvider } from '../../../shared/providers/shipped-names'
import type { SessionType } from '../../../shared/session/session'
import type { WorkModeValue } from '../../../shared/settings/session-settings'
import type { DocumentParserConfig, MCPServerConfig } from '../../../shared/settings/settings'
import type { Scenario } from '../../content/scenarios/scenarios'
import { bucketCount, bucketPlausibleCount, toBooleanString } from './normalize'

/**
 * Values are text or numbers only, so yes and no travel as the words "true" and "false".
 * `trackEvent` adds the version to them. `trackingEvent` lays them over the session's own fields,
 * so the `session_id` and `engagement_time_msec` of `app_open` replace the general ones.
 */
export type Fields = Readonly<Record<string, string | number>>

/**
 * Either part may be missing. The raw names stop at `describeModel`, which passes them through the
 * normalizers.
 */
interface Model {
  provider?: string
  modelId?: string
}

/**
 * Taken from the settings' own type, so a transport added there is accepted here without a second
 * list.
 */
type TransportType = MCPServerConfig['transport']['type']

/**
 * What the caller knows of one answer, still with exact counts; `generate` turns these into ranges
 * before anything leaves.
 */
interface Reply extends Model {
  operationType: 'send_message' | 'regenerate' | 'unknown'
  sessionType: SessionType
  workMode: WorkModeValue
  isWorking: boolean
  entrySource: 'suggestion_accept' | 'locked_session' | 'manual' | 'none'
  searchesWeb: boolean
  hasFullAccess: boolean
  hasKnowledgeBase: boolean
  mcpServers: number
  skills: number
  folders: number
}

/** For the statistics of the page, with `trackEvent`. */
export const pageEvents = {
  // `describeModel` gets the whole reply but picks only provider and model from it, so a member
  // added to `Reply` is not sent until it is named here. With 3 MCP servers, 1 skill and no folder
  // the counts become "2_plus", "1" and "0".
  generate: (reply: Reply) => ({
    ...describeModel(reply),
    operation_type: reply.operationType,
    web_browsing_enabled: toBooleanString(reply.searchesWeb),
    session_type: reply.sessionType,
    agent_mode: reply.workMode,
    agent_mode_active: toBooleanString(reply.isWorking),
    agent_mode_entry_source: reply.entrySource,
    agent_full_access_enabled: toBooleanString(reply.hasFullAccess),
    has_knowledge_base: toBooleanString(reply.hasKnowledgeBase),
    enabled_mcp_count: bucketCount(reply.mcpServers),
    enabled_skill_count: bucketCount(reply.skills),
    working_directory_count: bucketCount(reply.folders),
  }),
  // The number of pictures is sent exactly, as text, while references only tell whether there were
  // some: 0 gives "false", 3 gives "true". Without a `path` the spread adds nothing, so the field
  // is absent rather than undefined.
  generate_image: (order: Model & { pictures: number; references: number; path?: 'direct' }) => ({
    ...describeModel(order),
    num_images: String(order.pictures),
    has_reference: toBooleanString(order.references),
    ...(order.path && { path: order.path }),
  }),

  knowledge_base_created: (base: {
    providerMode: KnowledgeBaseProviderMode
    parser: DocumentParserConfig['type']
    hasRerankModel: boolean
    hasVisionModel: boolean
  }) => ({
    provider_mode: base.providerMode,
    document_parser: base.parser,
    has_rerank_model: toBooleanString(base.hasRerankModel),
    has_vision_model: toBooleanString(base.hasVisionModel),
  }),
  // Failures are derived, not passed in: 7 attempted and 4 added leave 3, told as "6_plus", "2_5"
  // and "2_5". The ranges are taken after subtracting, since they could not be subtracted
  // themselves.
  knowledge_base_document_added: (files: { added: number; attempted: number; types: number }) => ({
    file_count: bucketPlausibleCount(files.added),
    attempted_file_count: bucketPlausibleCount(files.attempted),
    failed_file_count: bucketPlausibleCount(files.attempted - files.added),
    file_type_count: bucketPlausibleCount(files.types),
  }),
  // An empty object, not undefined: `trackEvent` adds the version only where there are fields.
  knowledge_base_enabled: () => ({}),
  knowledge_base_disabled: () => ({}),

  save_mcp_server: (type: TransportType) => ({ type }),
  test_mcp_server_connection: (type: TransportType) => ({ type }),
  toggle_mcp_server: (isBuiltin: boolean, isOn: boolean) => ({
    server_type: isBuiltin ? 'builtin' : 'custom',
    enabled: toBooleanString(isOn),
  }),
  import_mcp_servers_from_json: (servers: number) => ({ count: bucketPlausibleCount(servers) }),

  agent_mode_pause_action: (type: 'tool_limit' | 'approval', action: PauseAction) => ({ type, action }),
  agent_mode_suggested: (files: number) => describeFiles(files),
  agent_mode_suggestion_action: (action: 'accept' | 'decline', files: number) => ({ action, ...describeFiles(files) }),
  agent_mode_full_access_bypass: (tool: 'run_command' | 'user_exec' | 'write_file' | 'edit_file') => ({ tool }),
  sandbox_dead_link: (action: 'shown' | 'rescue_success' | 'rescue_failed') => ({ action }),
} satisfies Record<string, (...details: never[]) => Fields>

type PauseAction = 'continue' | 'stop' | 'disable_global' | 'disable_session' | 'approve' | 'deny'

interface WorkingChat extends Model {
  /** Whether it works as an agent. */
  isActive: boolean
}

/**
 * These three must stand above `usageEvents`, which reads them while the module loads. The
 * describing functions at the end are only called later, inside other functions, and may follow
 * it.
 */
const click = () => ({ event_category: 'user' })
const view = () => ({ event_category: 'screen_view' })
const choice = (content: 'on' | 'off', chat: WorkingChat) => ({ content, ...describeChat(chat) })

/** For usage events, with `trackingEvent`. */
export const usageEvents = {
  /** Once people have stayed: the start of their session in seconds, and for how many milliseconds they have. */
  app_open: (session: number, time: number) => ({
    event_category: 'engagement',
    session_id: session,
    engagement_time_msec: time,
  }),
  app_launch: view,
  remote_dialog_window: view,
  clear_conversation_list_window: view,
  chat_config_window: view,

  send_message: click,
  create_new_conversation: click,
  clear_conversation_list: click,
  create_copilot: click,
  edit_copilot: click,
  copy_code_click: click,
  preview_webpage_click: click,
  // The card is told by its `titleKey`, whose type admits only the keys of the scenarios.
  lead_chat_card_click: (card: Scenario['titleKey'], model: Model) => ({
    ...click(),
    content: card,
    ...describeModel(model),
  }),
  list_model_click: (model: Model) => ({ ...click(), ...describeModel(model) }),
  select_model_click: (model: Model, outcome: 'success' | 'failed') => ({
    ...click(),
    ...describeModel(model),
    content: outcome,
  }),
  /** What a service answers may quote the key. */
  key_verify_failed: (model: Model, status: number | undefined) => ({
    ...click(),
    ...describeModel(model),
    content: status === undefined ? 'unknown_error' : `status_${status}`,
  }),

  agent_mode_select: (content: 'work_mode' | 'chat_mode', chat: WorkingChat) => ({ content, ...describeChat(chat) }),
  smart_switching_click: choice,
  web_search_click: choice,
  memory_click: choice,
  code_execution_click: (content: 'full_access' | 'approval', chat: WorkingChat) => ({
    content,
    ...describeChat(chat),
  }),
  // A suggestion comes before any switch, so the mode is "chat_mode" whatever the answer. Here 3
  // files give "2_plus", not the finer "2_5".
  work_mode_suggest: (isSuggested: boolean, files: number, model: Model) => ({
    content: toBooleanString(isSuggested),
    file_count: bucketCount(files),
    ...describeChat({ ...model, isActive: false }),
  }),
  // The mode is the one that follows from the answer: "accept" is told with "work_mode", "decline"
  // with "chat_mode".
  work_mode_suggestion_act: (content: 'accept' | 'decline', model: Model) => ({
    content,
    ...describeChat({ ...model, isActive: content === 'accept' }),
  }),
  // Only work as an agent pauses for such a question, so the mode is fixed and callers pass just
  // the model.
  work_mode_pause_act: (
    content: 'accept' | 'decline',
    target: 'user_exec' | 'file_write' | 'file_edit',
    model: Model,
  ) => ({ content, target, ...describeChat({ ...model, isActive: true }) }),
} satisfies Record<string, (...details: never[]) => Fields>

/**
 * The model is normalized together with its provider, because `normalizePlausibleModel` needs
 * both. Both fields are present even when the chat has no model yet.
 */
const describeModel = ({ provider, modelId }: Model) => ({
  provider: normalizePlausibleProvider(provider),
  model: normalizePlausibleModel(provider, modelId),
})

/**
 * Takes `isActive` out first and tells it as a word under `mode`; the boolean itself would not fit
 * `Fields`.
 */
const describeChat = ({ isActive, ...model }: WorkingChat) => ({
  ...describeModel(model),
  mode: isActive ? 'work_mode' : 'chat_mode',
})

/**
 * No files give "false" and "0", one gives "true" and "1", and more give "true" and "2_plus".
 */
const describeFiles = (files: number) => ({ has_files: toBooleanString(files), file_count: bucketCount(files) })
