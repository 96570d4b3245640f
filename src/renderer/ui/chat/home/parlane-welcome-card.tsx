/*
 * Shows a welcome card with a button to the provider settings for as long as the Orvenna key is
 * missing and no other provider's model is in use. Both conditions are worked out on each render
 * from the settings store and the `model` prop, so the card goes away by itself once a key is
 * entered. The text depends on whether work mode is available as a feature.
 */
import { Button } from '@mantine/core'
import { ORVENNA_PROVIDER_ID } from '../../../../shared/providers/orvenna'
import type { ChosenModel } from '../../../engine/sessions/new-chat-model'
import { useTranslate } from '../../../locales/translate'
import { featureFlags } from '../../../platform/feature-flags'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import { settingsNavigation } from '../../../platform/ui-state/settings-navigation'
import { ChineseText } from '../../render/components/chinese-text'

interface ParlaneWelcomeCardProps {
  /** Whoever asks another service needs no key of this one. */
  model?: ChosenModel
  /**
   * Added after the card's own classes, which lets the page set the spacing around it.
   */
  className?: string
}

/** Leads a new user to the one thing that is missing: the key of the model service. */
export function ParlaneWelcomeCard({ model, className = '' }: ParlaneWelcomeCardProps) {
  const t = useTranslate()
  // The selector yields a boolean, so typing further characters of a key does not render the card
  // again. An empty key or an absent provider entry counts as no key.
  const hasKey = useSettingsStore(settings => Boolean(settings.providers?.[ORVENNA_PROVIDER_ID]?.apiKey))
  // With no model chosen yet the key alone decides. A model of another provider hides the card
  // even while the key is missing.
  if (hasKey || (model && model.provider !== ORVENNA_PROVIDER_ID)) return null
  return (
    <section
      className={`flex flex-col gap-4 rounded-[1.25rem] border border-line-button bg-background-raised p-4 shadow-md @lg:flex-row @lg:items-center ${className}`}
    >
      <div className="min-w-0 flex-1">
        <h2 className="font-semibold">
          <ChineseText translation={t('Welcome to the Orvenna workspace')}>欢迎使用 Orvenna 工作空间</ChineseText>
        </h2>
        {/* In a low window the message box needs the room. */}
        <p className="mt-1 text-pretty text-tint-secondary [@media(height<600px)]:hidden">
          {featureFlags.agentMode ? (
            <ChineseText
              translation={t(
                'Work mode is on by default, with files, code, tools, skills and MCP. All you need to begin is your personal Orvenna API key.',
              )}
            >
              默认使用工作模式，支持文件、代码、工具、技能和 MCP。填写您的 Orvenna 个人 API Key 即可开始。
            </ChineseText>
          ) : (
            <ChineseText translation={t('All you need to begin is your personal Orvenna API key.')}>
              填写您的 Orvenna 个人 API Key 即可开始。
            </ChineseText>
          )}
        </p>
      </div>
      <Button className="shrink-0" onClick={() => settingsNavigation.navigateToSettings('/provider')}>
        <ChineseText translation={t('Enter your Orvenna key')}>设置 Orvenna 个人密钥</ChineseText>
      </Button>
    </section>
  )
}
