/*
 * Builds the settings page for chats out of sections whose controls read the program's settings
 * and write them back at once, without a Save button. Reading goes through `useSettingsStore` or
 * `useSetting`, so a control draws again when its value changes, and writing mostly goes through
 * `updateSettings` with only the changed field. The small components below the page each watch
 * their own values, which keeps a change in one from drawing the whole page. Rows that need no
 * special treatment come from `SettingRows`, chosen by page and section.
 */
import { Button, Divider, Switch } from '@mantine/core'
import { getDefaultPrompt } from '../../../../shared/settings/prompts'
import { MAX_TOOL_CALLS_BEFORE_CONFIRMATION as COUNT } from '../../../core/pauses/tool-call-limit'
import { useTranslate } from '../../../locales/translate'
import { rendererApplication } from '../../../platform/application'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import { TestId } from '../../test-ids'
import { MessageLayoutSelector } from '../controls/message-layout-selector'
import { PromptField } from '../controls/prompt-field'
import { SliderWithInput } from '../controls/slider-with-input'
import { SettingRows } from '../rows/setting-rows'
import { useSetting } from '../rows/use-setting'
import { ContextManagementSection } from './context-management-section'
import { BackgroundPicture, DefaultAssistantPicture, UserPicture } from './default-pictures'
import { ModelNumbers } from './model-numbers'

const ids = TestId.settings

/** What every chat begins with, and how all of them look and behave. */
export function ChatSettingsPage() {
  const t = useTranslate()
  // Without a stored layout the selector shows `bubble`, but nothing is written until people
  // choose.
  const [layout, setLayout] = useSetting('messageLayout')
  return (
    <div className="flex flex-col gap-6">
      <h2 className="text-xl font-semibold">{t('Chat Settings')}</h2>
      <section className="flex flex-col gap-4">
        <div>
          <h3 className="font-semibold">{t('Edit Avatars')}</h3>
          <p className="text-sm text-tint-tertiary">{t('Support jpg or png file smaller than 5MB')}</p>
        </div>
        <UserPicture />
        <DefaultAssistantPicture />
      </section>
      <Divider />
      <section className="flex flex-col gap-4">
        <h3 className="font-semibold">{t('Default Settings for New Conversation')}</h3>
        <DefaultPrompt />
        <DefaultNumbers />
        <BackgroundPicture />
        <BackgroundOpacity />
        <SettingRows page="Chat Settings" />
      </section>
      <Divider />
      <section className="flex flex-col gap-4">
        <h3 className="font-semibold">{t('Conversation Settings')}</h3>
        <MessageLayoutSelector value={layout ?? 'bubble'} onValueChange={setLayout} />
        <SettingRows page="Chat Settings" section="Display" isInner />
        <SettingRows page="Chat Settings" section="Function" isInner below={{ autoGenerateTitle: <PauseSwitch /> }} />
      </section>
      <Divider />
      <ContextManagementSection />
    </div>
  )
}

/**
 * Edits the prompt for new chats. The field reports through `onStore`, and the reset button uses
 * the same `store` to write the text of `getDefaultPrompt` into the settings, so a reset stores
 * that text and does not clear the field.
 */
function DefaultPrompt() {
  const t = useTranslate()
  const prompt = useSettingsStore(settings => settings.defaultPrompt)
  const store = (defaultPrompt: string) => rendererApplication.settings.updateSettings({ defaultPrompt })
  return (
    <div className="flex flex-col items-end gap-1">
      <PromptField
        className="w-full"
        label={t('Prompt')}
        minRows={1}
        maxRows={12}
        data-testid={ids.defaultPrompt}
        value={prompt ?? ''}
        onStore={store}
      />
      <Button size="compact-sm" variant="subtle" onClick={() => store(getDefaultPrompt())}>
        {t('Reset to Default')}
      </Button>
    </div>
  )
}

/**
 * Uses the same number fields as the dialog of one chat, but bound to the program's settings. Each
 * value has a selector of its own, because one selector that builds an object would return a new
 * object at every call and so look changed each time.
 */
function DefaultNumbers() {
  const maxContextMessageCount = useSettingsStore(settings => settings.maxContextMessageCount)
  const temperature = useSettingsStore(settings => settings.temperature)
  const topP = useSettingsStore(settings => settings.topP)
  return (
    <ModelNumbers
      settings={{ maxContextMessageCount, temperature, topP }}
      onSettingsChange={changed => rendererApplication.settings.updateSettings(changed)}
      testIds={{ maxContextMessageCount: ids.maxContext, temperature: ids.temperature, topP: ids.topP }}
    />
  )
}

/** Without a picture there is nothing to see through. */
function BackgroundOpacity() {
  const t = useTranslate()
  // Reduced to true or false, so going from one picture to another does not count as a change
  // here. A missing key and an empty one both hide the slider.
  const isChosen = useSettingsStore(settings => Boolean(settings.backgroundImageKey))
  const opacity = useSettingsStore(settings => settings.backgroundImageOpacity)
  // The slider works in percent and the settings hold a share, so 40 becomes 0.4. A call without a
  // number, as from an emptied field, stores 0. The way back is rounded because 0.29 * 100 gives
  // 28.999999999999996, which should read as 29.
  const store = (percent = 0) => rendererApplication.settings.updateSettings({ backgroundImageOpacity: percent / 100 })
  // This must come after the hooks above: React needs the same hooks in the same order at every
  // draw, also when nothing is shown.
  if (!isChosen) return null
  return (
    <div className="flex flex-col gap-1">
      <p className="font-medium">{t('Background Image Opacity')}</p>
      <SliderWithInput
        label={t('Background Image Opacity')}
        max={100}
        step={1}
        suffix="%"
        value={Math.round(opacity * 100)}
        onChange={store}
      />
    </div>
  )
}

/**
 * The program-wide choice that `ChatConfig` passes along as the fallback for a chat without its
 * own. The page hangs this switch below the `autoGenerateTitle` row through the `below` property
 * of `SettingRows`.
 */
function PauseSwitch() {
  const t = useTranslate()
  const isOn = useSettingsStore(settings => settings.pauseOnToolCallLimit)
  return (
    <Switch
      label={t('Pause after every {{count}} steps', { count: COUNT })}
      description={t(
        "Long tasks pause for confirmation after every {{count}} steps so you can check they're on track. Individual chats can override this in their conversation settings.",
        { count: COUNT },
      )}
      data-testid={ids.pauseOnToolCallLimitSwitch}
      checked={isOn}
      onChange={() => rendererApplication.settings.updateSettings({ pauseOnToolCallLimit: !isOn })}
    />
  )
}
