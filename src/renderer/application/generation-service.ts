// Hands the generation service what stands above it: the agent, and the messages that wait.
import { buildToolsForPausedToolCall, prepareAgentGenerationHarness } from '../agent/harness/prepare-reply'
import { wakeBackgroundTaskFollowUps } from '../engine/follow-ups/background-notifications'
import { wakeQueuedUserMessages } from '../engine/queue/deliver-messages'
import { pauseQueue } from '../engine/queue/message-queue'
import { registerSteeringConsumer } from '../engine/queue/steering'
import { setGenerationService } from '../engine/replies/run/current-service'
import { GenerationService } from '../engine/replies/run/generation-service'
import { writeRunningReplies } from '../engine/replies/store/streaming-persistence'
import type { RendererApplication } from '../platform/application'
import { beforeClosing } from '../platform/storage/closing'
import { createHarnessEffects } from './harness-effects'

/** Makes replies possible; the returned function takes that back. */
export function startGenerationService(application: RendererApplication): () => void {
  setGenerationService(
    new GenerationService({
      preparation: {
        prepare: request => prepareAgentGenerationHarness(request, createHarnessEffects(application, request)),
        buildToolsForPausedToolCall,
      },
      queue: {
        pause: sessionId => pauseQueue(sessionId, 'stopped'),
        wake(sessionId) {
          wakeQueuedUserMessages(sessionId)
          wakeBackgroundTaskFollowUps(sessionId)
        },
        registerSteeringConsumer,
      },
    }),
  )
  return beforeClosing(writeRunningReplies)
}
