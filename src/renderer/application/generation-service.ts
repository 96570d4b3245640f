// Hands the generation service what it needs of the rest of the program, much of which stands above it.
import type { Message } from '../../shared/session/message'
import { buildToolsForPausedToolCall, prepareAgentGenerationHarness } from '../agent/harness/prepare-generation'
import { SessionNotFoundError } from '../core/session/session-errors'
import { getSessionAgentModeEntry } from '../engine/actions/agent-mode-entry'
import { markSessionReplyCompleted } from '../engine/actions/session-activity'
import { setSessionAgentMode } from '../engine/actions/session-agent-mode'
import { insertMessageAfter } from '../engine/conversation/change-messages'
import { wakeQueuedUserMessages } from '../engine/queue/deliver-messages'
import { pauseQueue } from '../engine/queue/message-queue'
import { registerSteeringConsumer } from '../engine/queue/steering'
import { trackSuggestionDecision } from '../engine/replies/run/agent-mode-events'
import { setGenerationService } from '../engine/replies/run/current-service'
import { trackGenerateEvent } from '../engine/replies/run/generate-event'
import { handleGenerationError } from '../engine/replies/run/generation-error'
import { GenerationService } from '../engine/replies/run/generation-service'
import {
  findTargetMessageIndex,
  getCompactionPointsForTarget,
  initializeTargetMessage,
} from '../engine/replies/run/target-message'
import {
  persistStreamingMessage,
  updateStreamingCache,
  writeRunningReplies,
} from '../engine/replies/store/streaming-persistence'
import { askForText } from '../engine/sessions/ask-for-text'
import { markFirstSuccessfulChatCompleted } from '../engine/sessions/first-successful-chat'
import { getSessionSettings } from '../engine/sessions/session-settings'
import { createModel } from '../models/dependencies/create-model'
import { createModelDependencies } from '../models/dependencies/page-model-dependencies'
import { attachmentResolver } from '../models/messages/attachment-resolver'
import type { RendererApplication } from '../platform/application'
import { captureAgentModeException } from '../platform/crash-reports/report-agent-mode-error'
import { platform } from '../platform/desktop/platform'
import { getLogger } from '../platform/logging/logger'
import { storage } from '../platform/storage'
import { beforeClosing } from '../platform/storage/closing'
import { StorageKeyGenerator } from '../platform/storage/storage-keys'
import { createHarnessEffects } from './harness-effects'

const log = getLogger('generation-service')

/** Makes replies possible; the returned function takes that back. */
export function startGenerationService(application: RendererApplication): () => void {
  const { generationRuntime, sessionQueryBridge, settings } = application
  setGenerationService(
    new GenerationService({
      sessions: {
        getSession: sessionId => sessionQueryBridge.getSession(sessionId),
        isSessionMissingError: error => error instanceof SessionNotFoundError,
        getSessionSettings,
        initializeTargetMessage,
        persistStreamingMessage,
        insertMessageAfter: insertBelow,
        updateStreamingCache,
        findTargetMessageIndex,
        getCompactionPointsForTarget,
        handleGenerationError,
      },
      settings,
      models: {
        async createContext(sessionSettings) {
          const context = await createModelDependencies()
          return { model: await createModel(sessionSettings, context), context }
        },
        askForText,
      },
      preparation: {
        prepare: request => prepareAgentGenerationHarness(request, createHarnessEffects(application, request)),
        buildToolsForPausedToolCall,
      },
      runtime: generationRuntime,
      queue: {
        pause: sessionId => pauseQueue(sessionId, 'stopped'),
        wake: wakeQueuedUserMessages,
        registerSteeringConsumer: (sessionId, contextIds) =>
          registerSteeringConsumer(sessionId, contextIds, insertBelow),
      },
      blobs: { get: key => storage.getBlob(key), set: (key, text) => storage.setBlob(key, text) },
      attachments: attachmentResolver,
      capabilities: { supports: () => platform.isDesktopLike },
      host: {
        getConfig: () => platform.getConfig(),
        getAgentModeEntry: getSessionAgentModeEntry,
        setAgentMode: (sessionId, value) => {
          setSessionAgentMode(sessionId, value, { source: 'system' }).catch(error =>
            log.warn('The mode of a chat could not be stored:', error),
          )
        },
        createPictureStorageKey: (sessionId, messageId) => StorageKeyGenerator.picture(`${sessionId}:${messageId}`),
        markFirstSuccessfulChatCompleted,
        afterMessageGenerated: markSessionReplyCompleted,
        now: Date.now,
      },
      analytics: {
        trackGenerate: trackGenerateEvent,
        trackSuggestionDecision,
        captureException: captureAgentModeException,
      },
      logger: log,
    }),
  )
  return beforeClosing(writeRunningReplies)
}

const insertBelow = (sessionId: string, message: Message, anchorId: string) =>
  insertMessageAfter(sessionId, message, anchorId, { requireAnchor: true })
