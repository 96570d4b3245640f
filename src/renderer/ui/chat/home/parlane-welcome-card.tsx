import { Button } from '@mantine/core'
import { ORVENNA_PROVIDER_ID } from '../../../../shared/providers/orvenna'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import { settingsNavigation } from '../../../platform/ui-state/settings-navigation'

/** Leads a new user to the one thing that is missing: the key of the model service. In Chinese, whatever the language. */
export function ParlaneWelcomeCard({ className = '' }: { className?: string }) {
  const hasKey = useSettingsStore(settings => Boolean(settings.providers?.[ORVENNA_PROVIDER_ID]?.apiKey))
  if (hasKey) return null
  return (
    <section
      lang="zh-Hans"
      dir="ltr"
      className={`flex items-center gap-4 rounded-[1.25rem] border border-line-button bg-background-raised p-4 shadow-md max-sm:flex-col max-sm:items-stretch ${className}`}
    >
      <div className="min-w-0 flex-1">
        <h2 className="font-semibold">欢迎使用 Orvenna 工作空间</h2>
        <p className="text-pretty text-tint-secondary">
          默认使用工作模式，支持文件、代码、工具、技能和 MCP。填写您的 Orvenna 个人 API Key 即可开始。
        </p>
      </div>
      <Button className="shrink-0" onClick={() => settingsNavigation.navigateToSettings('/provider')}>
        设置 Orvenna 个人密钥
      </Button>
    </section>
  )
}
