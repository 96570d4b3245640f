// What the agent of a chat may do without asking: how freely it runs commands, and in which folders it reads and writes.
// What people choose in one chat is also where new ones begin.
import { useQuery } from '@tanstack/react-query'
import { uniq } from 'es-toolkit'
import {
  type CommandApprovalMode,
  resolveCommandApprovalMode,
  type SessionSettings,
} from '../../../../../shared/settings/session-settings'
import type { ChosenModel } from '../../../../engine/sessions/new-chat-model'
import { trackingEvent } from '../../../../platform/analytics/tracking-event'
import { rendererApplication } from '../../../../platform/application'
import { platform } from '../../../../platform/desktop/platform'
import { useSessionPart } from '../../../../platform/session-cache/use-session-part'
import { recentDirectoriesStore, useRecentDirectories } from '../../../../platform/ui-state/recent-directories'
import { NEW_SESSION, uiStore, useUIStore } from '../../../../platform/ui-state/ui-store'

/** Numbers the choices of all chats: new ones begin with the last one made, whichever is stored first. */
const choices = { approvalMode: 0, directories: 0 }

export function useCommandApprovalMode(sessionId: string, model: ChosenModel | undefined) {
  const isNew = sessionId === NEW_SESSION
  const ofChat = useSessionPart(isNew ? undefined : sessionId, ({ settings = {} }) =>
    resolveCommandApprovalMode(settings),
  )
  const ofNewChat = useUIStore(({ newSessionState: chosen, newSessionCommandApprovalModeDefault }) =>
    resolveCommandApprovalMode({
      commandApprovalMode: chosen.commandApprovalMode ?? newSessionCommandApprovalModeDefault,
      agentFullAccess: chosen.agentFullAccess,
    }),
  )
  const commandApprovalMode = isNew ? ofNewChat : (ofChat ?? 'smart')

  const updateCommandApprovalMode = async (mode: CommandApprovalMode) => {
    const choice = ++choices.approvalMode
    if (mode !== commandApprovalMode) {
      const content = mode === 'full_access' ? mode : 'approval'
      trackingEvent('code_execution_click', content, { ...model, isActive: true })
      const chosen = { commandApprovalMode: mode, agentFullAccess: mode === 'full_access' || undefined }
      if (isNew) uiStore.getState().setNewSessionState(state => ({ ...state, ...chosen }))
      else await changeSettings(sessionId, () => chosen)
    }
    if (choice === choices.approvalMode) uiStore.getState().setNewSessionCommandApprovalModeDefault(mode)
  }
  return { commandApprovalMode, updateCommandApprovalMode }
}

const NO_DIRECTORIES: readonly string[] = []

export function useWorkingDirectories(sessionId: string) {
  const isNew = sessionId === NEW_SESSION
  const ofChat = useSessionPart(isNew ? undefined : sessionId, ({ settings }) => settings?.workingDirectories)
  const ofNewChat = useUIStore(getDirectoriesOfNewChat)
  const workingDirectories = (isNew ? ofNewChat : ofChat) ?? NO_DIRECTORIES
  const availableRecentDirectories = useRecentDirectories().filter(path => !workingDirectories.includes(path))

  const selectRecentDirectory = (path: string) => addWorkingDirectories(sessionId, [path])
  return {
    workingDirectories,
    availableRecentDirectories,
    selectRecentDirectory,
    async addWorkingDirectory() {
      const answer = await platform.openDirectoryDialog()
      if (!answer.canceled) await selectRecentDirectory(answer.path)
    },
    removeWorkingDirectory: (path: string) =>
      changeDirectories(sessionId, list => list.filter(directory => directory !== path)),
  }
}

export async function addWorkingDirectories(sessionId: string, paths: readonly string[]): Promise<void> {
  for (const path of paths) recentDirectoriesStore.getState().addDirectory(path)
  await changeDirectories(sessionId, list => uniq([...list, ...paths]))
}

/**
 * Those that an agent gets only with a question for each change: folders of the system, those that hold all that people
 * have, and those that are gone. Whoever only shows what is known of them does not look: a folder of another machine can
 * keep everybody waiting.
 */
export function useClosedDirectories(sessionId: string, { looks }: { looks: boolean }): readonly string[] {
  const { workingDirectories: directories } = useWorkingDirectories(sessionId)
  const { commandApprovalMode } = useCommandApprovalMode(sessionId, undefined)
  const isLimited = directories.length > 0 && commandApprovalMode !== 'full_access'
  const { data } = useQuery({
    queryKey: ['closed-directories', directories],
    queryFn: async () => {
      const found = await Promise.all(directories.map(path => platform.readWorkspaceInstructions([path])))
      return directories.filter((_, index) => found[index]?.directories.length === 0)
    },
    enabled: isLimited && looks,
    staleTime: 0,
  })
  return (isLimited && data) || NO_DIRECTORIES
}

const getDirectoriesOfNewChat = (ui: ReturnType<typeof uiStore.getState>) =>
  ui.newSessionState.workingDirectories ?? ui.newSessionWorkingDirectoriesDefault

/** `change` gets the latest list: another folder may have come or gone while people looked for theirs. */
async function changeDirectories(
  sessionId: string,
  change: (directories: readonly string[]) => readonly string[],
): Promise<void> {
  const choice = ++choices.directories
  const { setNewSessionState, setNewSessionWorkingDirectoriesDefault } = uiStore.getState()
  let chosen: string[] = []
  const store = (directories: readonly string[] = []) => {
    chosen = [...change(directories)]
    return { workingDirectories: chosen.length > 0 ? chosen : undefined }
  }
  if (sessionId === NEW_SESSION) {
    const choose = store(getDirectoriesOfNewChat(uiStore.getState()))
    setNewSessionState(state => ({ ...state, ...choose }))
  } else {
    await changeSettings(sessionId, ({ workingDirectories }) => store(workingDirectories))
  }
  if (choice === choices.directories) setNewSessionWorkingDirectoriesDefault(chosen)
}

/** Done when it is on disk. `change` gets the settings as they are then. */
async function changeSettings(
  sessionId: string,
  change: (settings: SessionSettings) => SessionSettings,
): Promise<void> {
  await rendererApplication.sessions.updateSession(sessionId, ({ settings = {} }) => ({
    settings: { ...settings, ...change(settings) },
  }))
}

/** The last part of a path, on every system. */
export function getFolderName(path: string): string {
  return path.split(/[/\\]/).findLast(Boolean) ?? path
}
