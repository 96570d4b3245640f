// What a chat's system prompt is built from, as it was when the chat began to need it. Services answer from their cache
// only while a prompt stays the same, so memories that are saved and a soul that is edited meanwhile wait for later
// chats. Only what people switch themselves takes effect at once.
import { isEqual } from 'es-toolkit'
import type { Message } from '../../../shared/session/message'
import {
  SESSION_PROMPT_CONTEXT_SNAPSHOT_VERSION,
  type SessionPromptContextSnapshot,
  type SessionSettings,
} from '../../../shared/settings/session-settings'
import { hasScenarioMarker } from '../../content/scenarios/scenario-marker'
import { boundCopilotPersona } from '../../core/agent-texts/identity'
import { getMessageText } from '../../core/session/message-text'
import { platform } from '../../platform/desktop/platform'
import { listMemoriesForScope } from '../memory/memories'
import { readSoul } from '../memory/soul'
import { buildWorkspaceInstructions, normalizedDirectories } from '../memory/workspace-instructions'
import { type MemoryState, matchesMemoryState } from './memory-state'

export interface SnapshotRequest {
  isAgent: boolean
  memory: MemoryState
  settings: Pick<SessionSettings, 'sessionPromptContextSnapshot' | 'workingDirectories'>
  /** Those before the reply. */
  messages: readonly Message[]
  copilotId?: string
  persist?(snapshot: SessionPromptContextSnapshot): void
}

/** The chat's snapshot, brought up to date where people have switched something. Plain chats may need none. */
export async function resolveSessionPromptContextSnapshot(
  request: SnapshotRequest,
): Promise<SessionPromptContextSnapshot | undefined> {
  const { isAgent, memory, settings, persist } = request
  const stored = settings.sessionPromptContextSnapshot
  const isUsable =
    !isAgent ||
    (stored?.scope !== 'chat' &&
      isEqual(stored?.workspaceDirectories, normalizedDirectories(settings.workingDirectories)))
  if (stored && isUsable && matchesMemoryState(stored, memory)) return stored

  const renewed =
    stored && isUsable
      ? await reloadMemories(stored, memory)
      : isAgent
        ? await captureForAgent(request)
        : await captureForChat(request)
  if (renewed) persist?.(renewed)
  return renewed
}

async function captureForAgent({ settings, memory, messages, copilotId }: SnapshotRequest) {
  const captured = await capture(settings.workingDirectories, 'agent', memory)
  const hasOldCalls = messages.some(({ contentParts }) =>
    contentParts.some(part => part.type === 'tool-call' && OLD_COMMAND_TOOLS.has(part.toolName)),
  )
  // A chat keeps the tools that it began with.
  const agentToolContractVersion =
    settings.sessionPromptContextSnapshot?.agentToolContractVersion ??
    (hasOldCalls ? 1 : captured.agentToolContractVersion)
  const prompt = readSystemPrompt(messages)
  const hasPersona = copilotId || hasScenarioMarker(prompt)
  return {
    ...captured,
    agentToolContractVersion,
    ...(hasPersona && { copilotPersona: boundCopilotPersona(prompt) }),
  }
}

const OLD_COMMAND_TOOLS: ReadonlySet<string> = new Set(['user_exec', 'code_execution'])

/** An agent goes by its own; only that of a copilot or a scenario becomes a part of it. */
function readSystemPrompt(messages: readonly Message[]): string {
  const system = messages.find(({ role }) => role === 'system')
  return system ? getMessageText(system, false) : ''
}

async function captureForChat({ memory, messages, copilotId }: SnapshotRequest) {
  const hasBegun = messages.some(({ role }) => role === 'assistant')
  const isNeeded =
    copilotId ||
    memory.scope.type === 'copilot' ||
    !memory.isEnabled ||
    memory.token ||
    (!hasBegun && (await listMemoriesForScope(memory.scope)).length > 0)
  if (!isNeeded) return undefined
  const captured = await capture([], 'chat', memory)
  if (!hasBegun) return captured
  // The chat ran without memories so far: its prompt must go on as it began.
  const { capturedUtcOffsetMinutes, ...anchored } = captured
  const startedAt = messages[0]?.timestamp
  return {
    ...(startedAt ? { ...anchored, capturedAt: startedAt } : captured),
    memories: memory.token ? captured.memories : [],
  }
}

async function capture(
  workingDirectories: readonly string[] | undefined,
  scope: 'chat' | 'agent',
  memory: MemoryState,
): Promise<SessionPromptContextSnapshot> {
  const [soul, memories, workspaceInstructions, system] = await Promise.all([
    readSoul(),
    listMemories(memory),
    buildWorkspaceInstructions(workingDirectories),
    scope === 'agent' ? platform.getPlatform().catch(() => undefined) : undefined,
  ])
  const now = new Date()
  return {
    version: SESSION_PROMPT_CONTEXT_SNAPSHOT_VERSION,
    soul: soul.content,
    ...(soul.isUnread && { soulIsUnread: true }),
    ...describeMemoryState(memory),
    memories,
    workspaceInstructions,
    workspaceDirectories: normalizedDirectories(workingDirectories),
    capturedAt: now.getTime(),
    capturedUtcOffsetMinutes: -now.getTimezoneOffset(),
    scope,
    ...(scope === 'agent' && { agentToolContractVersion: DESKTOP_SYSTEMS.has(system ?? '') ? 2 : 1 }),
  }
}

const DESKTOP_SYSTEMS: ReadonlySet<string> = new Set(['darwin', 'linux', 'win32'])

async function reloadMemories(snapshot: SessionPromptContextSnapshot, memory: MemoryState) {
  return { ...snapshot, memories: await listMemories(memory), ...describeMemoryState(memory) }
}

const listMemories = async ({ scope, isEnabled }: MemoryState) => (isEnabled ? listMemoriesForScope(scope) : [])

const describeMemoryState = ({ scope, isEnabled, token }: MemoryState) => ({
  memoryCopilotId: scope.type === 'copilot' ? scope.copilotId : undefined,
  memoryEnabled: isEnabled,
  memoryStateToken: token,
})
