/*
 * Assembles a chat that has not begun from the route, the settings and what people choose on the
 * page, and hands it to beginChat on the first submit. The chosen copilot lives in the address,
 * whereas the chosen model and the edited settings live in component state and are lost when the
 * page unmounts. useNewChat merges these sources into one `chat` object, from which the page
 * decides between scenario cards and a greeting, and between the chosen copilot and the picker.
 * Once the route names a session, the message box is bound to that session instead of the new one.
 */
import { ActionIcon } from '@mantine/core'
import { IconX } from '@tabler/icons-react'
import { useLocation, useNavigate, useSearch } from '@tanstack/react-router'
import { omit, pick } from 'es-toolkit'
import { lazy, Suspense, useCallback, useMemo, useState } from 'react'
import { useShallow } from 'zustand/shallow'
import type { Settings } from '../../../../shared/settings/settings'
import type { Copilot } from '../../../agent/copilots/copilot'
import { useMyCopilots } from '../../../agent/copilots/my-copilots'
import { useRemoteCopilotsByCursor } from '../../../agent/copilots/published-copilots'
import { getMessageText } from '../../../core/session/message-text'
import { getForceShowNewUserScenarioCardsFlag } from '../../../dev/dev-tools-flags'
import { getRouteSessionId } from '../../../engine/actions/switch-session'
import type { ChosenModel } from '../../../engine/sessions/new-chat-model'
import { initEmptyChatSession } from '../../../engine/sessions/new-session'
import { useIsNewUser, useNewChatModel } from '../../../engine/sessions/use-new-chat-model'
import { useTranslate } from '../../../locales/translate'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import { NEW_SESSION, useUIStore } from '../../../platform/ui-state/ui-store'
import { openDialog } from '../../render/components/dialogs/dialogs'
import { Page } from '../../render/frame/page'
import { InputBox } from '../input/input-box'
import type { SubmitPayload } from '../input/use-send-draft'
import { ChatInput } from '../page/chat-input'
import { CopilotPicker } from './copilot-picker'
import { CopilotPickerItem } from './copilot-picker-item'
import { HomeIllustration } from './home-illustration'
import { applyCopilot, beginChat, type NewChat } from './new-chat'
import { ParlaneWelcomeCard } from './parlane-welcome-card'
import { readRouteCopilot, toRouteSearch } from './route-copilot'

/**
 * Where a chat begins. Nothing is stored before the first message. The page stays until the chat that people turn to is
 * read, but what they write is for that one.
 */
export function HomePage() {
  const t = useTranslate()
  const isWide = useUIStore(ui => ui.widthFull)
  const offersCopilots = useUIStore(ui => ui.showCopilotsInNewSession)
  const { chat, model, showsScenarios, setModel, openSettings, chooseCopilot, removeCopilot } = useNewChat()
  // Set as soon as the address names a session, even while this page is still shown. The box below
  // is keyed by this id, so that turning to another session mounts a new box rather than reusing
  // the state of the last one.
  const openingId = useLocation({ select: getRouteSessionId })

  const onSubmit = useCallback((submitted: SubmitPayload) => beginChat(chat, submitted), [chat])

  return (
    <Page>
      <div className="flex h-full flex-col">
        {showsScenarios ? (
          <Suspense fallback={<div className="flex-1" />}>
            <Scenarios chat={chat} />
          </Suspense>
        ) : (
          <div className="flex min-h-0 flex-1 flex-col items-center justify-center gap-4 overflow-hidden px-4 text-center">
            <HomeIllustration className="shrink-0" />
            <h1 className="text-xl max-sm:text-base">{t('What can I help you with today?')}</h1>
          </div>
        )}
        <div className="conversation-width @container" data-full-width={isWide || undefined}>
          {chat.copilotId ? (
            <ChosenCopilot chat={chat} onOpen={openSettings} onRemove={removeCopilot} />
          ) : (
            offersCopilots && <CopilotPicker onSelect={chooseCopilot} />
          )}
          <ParlaneWelcomeCard model={model} className="mb-3" />
        </div>
        {openingId ? (
          <ChatInput key={openingId} sessionId={openingId} model={model} />
        ) : (
          <InputBox
            sessionId={NEW_SESSION}
            draftCopilot={chat.copilotId ? { id: chat.copilotId, name: chat.name } : undefined}
            model={model}
            onSelectModel={setModel}
            onSubmit={onSubmit}
          />
        )}
      </div>
    </Page>
  )
}

/**
 * This returns a new object at each call, which useShallow compares field by field. A change to
 * some other setting thus keeps `defaults`, and with it the memoized empty chat.
 */
const pickChatDefaults = (settings: Settings) =>
  pick(settings, ['defaultPrompt', 'maxContextMessageCount', 'temperature', 'topP', 'defaultChatModel'])

/** The chat as it would begin now. */
function useNewChat() {
  const navigate = useNavigate()
  const { copilotId, copilot: copilotText } = useSearch({ strict: false })
  const { copilots } = useMyCopilots()
  // Stays undefined while the user's own list is loading, so published copilots are not asked for
  // on account of an id that may turn out to be their own. A loaded but empty list gives true,
  // since `every` holds for no items.
  const isForeign = copilotId !== undefined && copilots?.every(({ id }) => id !== copilotId)
  const { copilots: published } = useRemoteCopilotsByCursor({ limit: 10, isWanted: isForeign })
  // The settings may be open above this page, and what people choose there holds for the chat that they begin next.
  const defaults = useSettingsStore(useShallow(pickChatDefaults))
  // biome-ignore lint/correctness/useExhaustiveDependencies: these are what it reads
  const empty = useMemo(initEmptyChatSession, [defaults])
  // Kept apart from `edited`, so that a model picked in the message box survives a change of
  // copilot and of the session settings.
  const [chosenModel, setChosenModel] = useState<ChosenModel>()
  // What the settings dialog last returned, or undefined while nothing has been edited.
  const [edited, setEdited] = useState<NewChat>()

  // A route that names a copilot in either way turns off the new user's model offer below.
  const isPlain = copilotId === undefined && copilotText === undefined
  const isNewUser = useIsNewUser()
  // Passed as an initializer, so the flag is read once at mount, and changing it later has no
  // effect on an open page.
  const [isShownToAll] = useState(getForceShowNewUserScenarioCardsFlag)
  const { provider, modelId } = empty.settings ?? {}
  // A preset needs both halves; a provider without a model id, or the reverse, counts as none.
  const preset = provider && modelId ? { provider, modelId } : undefined
  const offeredModel = useNewChatModel(isNewUser && isPlain, preset)
  const model = chosenModel ?? offeredModel

  const chat = useMemo<NewChat>(() => {
    // Undefined when the address carries no copilot text or the text can not be read as a copilot.
    const named = readRouteCopilot(copilotText)
    const id = named?.id ?? copilotId
    // A copilot found in the lists wins over the one written out in the address, and people's own
    // come before published ones. The text from the address is used just when neither list knows
    // its id.
    const copilot = [...(copilots ?? []), ...published].find(known => known.id === id) ?? named
    const plain = { ...empty, settings: { ...empty.settings, ...model } }
    // An id that matches nothing, for instance while the lists are loading, is still kept on the
    // chat. The page then shows it as chosen at once, and the name and prompt follow when the
    // copilot is found.
    const begun = copilot ? applyCopilot(plain, copilot) : { ...plain, copilotId }
    // Example: settings edited for copilot c1 are followed by a choice of c2. The ids differ, so
    // name and messages come from c2, but the edited settings stay. The model is spread last, so
    // that the chat is sent with the same model that the message box shows.
    if (!edited) return begun
    // Another copilot brings its own name and prompt.
    return { ...(edited.copilotId === begun.copilotId ? edited : begun), settings: { ...edited.settings, ...model } }
  }, [empty, model, copilots, published, copilotId, copilotText, edited])

  const openSettings = async () => {
    // The dialog takes a whole session, so the placeholder id is lent to the chat here and taken
    // off the answer again. Without an answer the earlier edits stand.
    const session = { ...chat, id: NEW_SESSION }
    const answer = await openDialog('session-settings', { session, disableAutoSave: true })
    if (answer) setEdited(omit(answer, ['id']))
  }

  return {
    chat,
    model,
    showsScenarios: chat.copilotId === undefined && (isNewUser || isShownToAll),
    setModel: useCallback((provider: string, modelId: string) => setChosenModel({ provider, modelId }), []),
    openSettings,
    // Choosing changes only the address; the chat is worked out again from the new search values.
    // Replacing the entry keeps Back from stepping through each copilot tried.
    chooseCopilot: (copilot: Copilot) => void navigate({ to: '/', search: toRouteSearch(copilot), replace: true }),
    // Without a search part both copilot values are gone, so the chat falls back to a plain one.
    // Edited settings outlast this too.
    removeCopilot: () => void navigate({ to: '/', replace: true }),
  }
}

/** With long prompts that only new users need. */
const Scenarios = lazy(async () => ({ default: (await import('./scenarios')).Scenarios }))

interface ChosenCopilotProps {
  chat: NewChat
  onOpen: () => void
  onRemove: () => void
}

function ChosenCopilot({ chat, onOpen, onRemove }: ChosenCopilotProps) {
  const t = useTranslate()
  const { name, assistantAvatarKey, picUrl, messages } = chat
  // For a chat made by applyCopilot the first message is the copilot's prompt. A chat without
  // messages shows no text here.
  const [prompt] = messages
  return (
    <div className="flex flex-col gap-2 pb-3">
      <div className="flex items-center gap-1">
        <CopilotPickerItem
          name={name}
          avatar={assistantAvatarKey ? { type: 'storage-key', storageKey: assistantAvatarKey } : undefined}
          picUrl={picUrl}
          selected
          onClick={onOpen}
        />
        <ActionIcon aria-label={t('Remove')} onClick={onRemove}>
          <IconX size={16} />
        </ActionIcon>
      </div>
      {prompt && (
        <p dir="auto" className="line-clamp-5 whitespace-pre-wrap text-tint-secondary wrap-anywhere">
          {getMessageText(prompt)}
        </p>
      )}
    </div>
  )
}
