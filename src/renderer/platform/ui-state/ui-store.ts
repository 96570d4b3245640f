// What the interface remembers that is no setting: open dialogs, the sidebar, choices for each chat and for the next one.
import { omit, pick } from 'es-toolkit'
import { z } from 'zod'
import { useStore } from 'zustand'
import { persist } from 'zustand/middleware'
import { createStore } from 'zustand/vanilla'
import { lenient } from '../../../shared/lenient'
import {
  AgentModeEntrySchema,
  type ChosenKnowledgeBase,
  ChosenKnowledgeBaseSchema,
  COMMAND_APPROVAL_MODES,
  type CommandApprovalMode,
  type SessionSettings,
  type WorkModeEntry,
} from '../../../shared/settings/session-settings'
import { type RealTheme, readInitialTheme } from './initial-theme'
import { keepTwice } from './kept-twice'
import { keepInLocalStorage } from './local-storage'

/** The key of the chat that does not exist yet, in maps from a chat's id to a choice. */
export const NEW_SESSION = 'new'

const KeptSchema = z.object({
  sessionWebBrowsingMap: lenient(z.record(z.string(), z.boolean())),
  newSessionWebBrowsingDefault: lenient(z.boolean()),
  sessionKnowledgeBaseMap: lenient(z.record(z.string(), ChosenKnowledgeBaseSchema)),
  newSessionCommandApprovalModeDefault: lenient(z.enum(COMMAND_APPROVAL_MODES)),
  newSessionWorkingDirectoriesDefault: lenient(z.array(z.string())),
  widthFull: lenient(z.boolean()),
  showCopilotsInNewSession: lenient(z.boolean()),
  sidebarWidth: lenient(z.number().nullable()),
  agentModeSmartSwitchingDefault: lenient(z.boolean()),
  agentModeLastSelected: lenient(AgentModeEntrySchema.shape.value),
  promptCacheBreakConfirmDismissed: lenient(z.record(z.string(), z.boolean())),
})
const KEPT_FIELDS = KeptSchema.keyof().options

export interface Toast {
  id: string
  content: string
  /** A second line, such as a translation that has come later. */
  detail?: string
  /** In milliseconds; three seconds without it, and with `UNTIL_USED` for as long as its button was not pressed. */
  duration?: number
  action?: ToastAction
}

export interface ToastAction {
  label: string
  /** The settings page that the button opens before it calls `onClick`. */
  settingsPath?: string
  onClick?: () => unknown
}

/** Choices for a chat that does not exist yet. */
export interface NewSessionState {
  knowledgeBase?: ChosenKnowledgeBase
  commandApprovalMode?: CommandApprovalMode
  agentFullAccess?: boolean
  workingDirectories?: string[]
  /** How much each model is to think. */
  providerOptionsByModel?: SessionSettings['providerOptionsByModel']
}

/** The picture of a drawing knows the address of its source, which is what people save. */
export type ShownPicture = { url: string; source?: string } | { storageKey: string }

export interface PictureShow {
  picture: ShownPicture
  /** All that stand together, this one among them: people go on from one to the next. */
  gallery?: readonly ShownPicture[]
  extraButtons?: ViewerButton[]
}

export interface ViewerButton {
  icon: React.ReactNode
  onClick(): void
}

/** Where in the view something comes to stand, and whether it glides there. */
interface ScrollPlace {
  align?: 'start' | 'center' | 'end'
  behavior?: 'auto' | 'smooth'
}

/** The part of the message list's scroller that others use. */
export interface MessageScroller {
  scrollToIndex(place: ScrollPlace & { index: number | 'LAST' }): void
  /** False when the list is that of another chat, or has no such message. Words that were looked for are marked in it. */
  scrollToMessage(sessionId: string, place: ScrollPlace & { messageId: string; words?: string }): boolean
}

interface Fields {
  toasts: Toast[]
  /** Waits to be put into the input box. */
  quote: string
  /** The colours in effect, "System" resolved. */
  realTheme: RealTheme
  messageListElement: HTMLElement | null
  messageScrolling: MessageScroller | null
  messageScrollingAtTop: boolean
  messageScrollingAtBottom: boolean
  showSidebar: boolean
  openSearchDialog: boolean
  /** The search dialog lists no commands, only conversations. */
  searchDialogGlobalOnly: boolean
  openAboutDialog: boolean
  inputBoxWebBrowsingMode: boolean
  /** What older versions have stored. A chat's settings win over it, as over the next map. */
  sessionWebBrowsingMap: Record<string, boolean>
  sessionKnowledgeBaseMap: Record<string, ChosenKnowledgeBase>
  newSessionWebBrowsingDefault?: boolean
  /** What the chat on screen shows. */
  currentWebBrowsingDisplay: { sessionId: string; value: boolean }
  newSessionState: NewSessionState
  newSessionCommandApprovalModeDefault?: CommandApprovalMode
  newSessionWorkingDirectoriesDefault?: string[]
  pictureShow: PictureShow | null
  /** Messages use the full width. */
  widthFull: boolean
  showCopilotsInNewSession: boolean
  /** Null: follows the size of the window. */
  sidebarWidth: number | null
  /** New agent-mode entries start at "auto" rather than "off". */
  agentModeSmartSwitchingDefault: boolean
  agentModeLastSelected: WorkModeEntry['value']
  /** For chats that do not store their own. */
  sessionAgentModeMap: Record<string, WorkModeEntry>
  /** By kind of confirmation: not to be asked again. */
  promptCacheBreakConfirmDismissed: Record<string, boolean>
}

interface Operations {
  /** Gives the id by which it can be removed. */
  addToast(content: string, duration?: number, action?: ToastAction): string
  /** One that has gone stays gone. */
  changeToast(id: string, change: Pick<Toast, 'detail' | 'duration'>): void
  removeToast(id: string): void
  setQuote(quote: string): void
  setMessageListElement(element: HTMLElement | null): void
  setMessageScrolling(scroller: MessageScroller | null): void
  setMessageScrollingAtTop(atTop: boolean): void
  setMessageScrollingAtBottom(atBottom: boolean): void
  setShowSidebar(show: boolean): void
  setOpenSearchDialog(open: boolean, globalOnly?: boolean): void
  setOpenAboutDialog(open: boolean): void
  setInputBoxWebBrowsingMode(on: boolean): void
  setPictureShow(picture: PictureShow | null): void
  setWidthFull(full: boolean): void
  setShowCopilotsInNewSession(show: boolean): void
  setSidebarWidth(width: number | null): void
  setAgentModeSmartSwitchingDefault(on: boolean): void
  setAgentModeLastSelected(mode: WorkModeEntry['value']): void
  setNewSessionCommandApprovalModeDefault(mode: CommandApprovalMode | undefined): void
  setNewSessionWorkingDirectoriesDefault(directories: string[] | undefined): void
  setNewSessionState(next: NewSessionState | ((current: NewSessionState) => NewSessionState)): void
  removeSessionKnowledgeBase(sessionId: string): void
  clearSessionWebBrowsing(sessionId: string): void
  setNewSessionWebBrowsingDefault(on: boolean): void
  updateCurrentWebBrowsingDisplay(sessionId: string, on: boolean): void
  /** Of one chat, or of all. */
  clearSessionAgentMode(sessionId?: string): void
}

export const uiStore = createStore<Fields & Operations>()(
  persist(
    set => {
      const setter =
        <Name extends keyof Fields>(name: Name) =>
        (value: Fields[Name]) =>
          set(state => ({ ...state, [name]: value }))

      return {
        toasts: [],
        quote: '',
        realTheme: readInitialTheme(),
        messageListElement: null,
        messageScrolling: null,
        messageScrollingAtTop: false,
        messageScrollingAtBottom: false,
        showSidebar: !isSmallScreenViewport(),
        openSearchDialog: false,
        searchDialogGlobalOnly: false,
        openAboutDialog: false,
        inputBoxWebBrowsingMode: false,
        sessionWebBrowsingMap: {},
        currentWebBrowsingDisplay: { sessionId: '', value: false },
        sessionKnowledgeBaseMap: {},
        newSessionState: {},
        pictureShow: null,
        widthFull: false,
        showCopilotsInNewSession: false,
        sidebarWidth: null,
        agentModeSmartSwitchingDefault: true,
        agentModeLastSelected: 'on',
        sessionAgentModeMap: {},
        promptCacheBreakConfirmDismissed: {},

        setQuote: setter('quote'),
        setMessageListElement: setter('messageListElement'),
        setMessageScrolling: setter('messageScrolling'),
        setMessageScrollingAtTop: setter('messageScrollingAtTop'),
        setMessageScrollingAtBottom: setter('messageScrollingAtBottom'),
        setShowSidebar: setter('showSidebar'),
        setOpenAboutDialog: setter('openAboutDialog'),
        setInputBoxWebBrowsingMode: setter('inputBoxWebBrowsingMode'),
        setPictureShow: setter('pictureShow'),
        setWidthFull: setter('widthFull'),
        setShowCopilotsInNewSession: setter('showCopilotsInNewSession'),
        setSidebarWidth: setter('sidebarWidth'),
        setAgentModeSmartSwitchingDefault: setter('agentModeSmartSwitchingDefault'),
        setAgentModeLastSelected: setter('agentModeLastSelected'),
        setNewSessionWebBrowsingDefault: setter('newSessionWebBrowsingDefault'),
        setNewSessionCommandApprovalModeDefault: setter('newSessionCommandApprovalModeDefault'),
        setNewSessionWorkingDirectoriesDefault: setter('newSessionWorkingDirectoriesDefault'),

        setOpenSearchDialog: (openSearchDialog, searchDialogGlobalOnly = false) =>
          set({ openSearchDialog, searchDialogGlobalOnly }),

        addToast: (content, duration, action) => {
          const id = `toast:${crypto.randomUUID()}`
          set(({ toasts }) => ({ toasts: [...toasts, { id, content, duration, action }] }))
          return id
        },
        changeToast: (id, change) =>
          set(({ toasts }) => ({ toasts: toasts.map(toast => (toast.id === id ? { ...toast, ...change } : toast)) })),
        removeToast: id => set(({ toasts }) => ({ toasts: toasts.filter(toast => toast.id !== id) })),

        setNewSessionState: next =>
          set(({ newSessionState }) => ({
            newSessionState: typeof next === 'function' ? next(newSessionState) : next,
          })),
        removeSessionKnowledgeBase: sessionId =>
          set(({ sessionKnowledgeBaseMap }) => ({
            sessionKnowledgeBaseMap: omit(sessionKnowledgeBaseMap, [sessionId]),
          })),
        clearSessionAgentMode: sessionId =>
          set(({ sessionAgentModeMap }) => ({
            sessionAgentModeMap: sessionId === undefined ? {} : omit(sessionAgentModeMap, [sessionId]),
          })),

        clearSessionWebBrowsing: sessionId =>
          set(({ sessionWebBrowsingMap, currentWebBrowsingDisplay: display }) => ({
            sessionWebBrowsingMap: omit(sessionWebBrowsingMap, [sessionId]),
            currentWebBrowsingDisplay: display.sessionId === sessionId ? { sessionId: '', value: false } : display,
          })),
        updateCurrentWebBrowsingDisplay: (sessionId, value) => set({ currentWebBrowsingDisplay: { sessionId, value } }),
      }
    },
    {
      name: 'ui-store',
      version: 0,
      // Twice: no crash may give the next chat the full access that people have just taken back.
      storage: keepInLocalStorage(KeptSchema, (name, value) => keepTwice(name, JSON.stringify(value))),
      partialize: state => pick(state, KEPT_FIELDS),
    },
  ),
)

export function useUIStore<Part>(select: (state: Fields & Operations) => Part): Part {
  return useStore(uiStore, select)
}

function isSmallScreenViewport(): boolean {
  return typeof window !== 'undefined' && window.matchMedia('(max-width: 599.95px)').matches
}
