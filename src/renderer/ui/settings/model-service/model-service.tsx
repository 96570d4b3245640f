import { Button, PasswordInput } from '@mantine/core'
import { IconExternalLink, IconRefresh } from '@tabler/icons-react'
import { type FormEvent, useState } from 'react'
import { ORVENNA_MODELS, ORVENNA_PROVIDER_ID, ORVENNA_PROVIDER_SETTINGS } from '../../../../shared/providers/orvenna'
import { useOrvennaCatalog } from '../../../models/lists/use-orvenna-catalog'
import { rendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import { orvennaPages } from './orvenna-pages'
import { ORVENNA_KEY_PREFIX, readOrvennaKey, withOrvennaKey } from './save-orvenna-key'

/** The page for the people of one firm, in their language whatever that of the interface is. */
export function ModelService() {
  return (
    <div lang="zh-Hans" dir="ltr" className="flex flex-col gap-8">
      <header className="flex flex-col gap-2">
        <h2 className="text-xl font-semibold">Orvenna 模型服务</h2>
        <p className="text-tint-secondary">
          服务地址固定为 {ORVENNA_PROVIDER_SETTINGS.apiHost}，请使用您在 Orvenna 网站的个人账号中创建的 API Key。
        </p>
      </header>
      <PersonalKey />
      <RecommendedModels />
      <p className="border-t border-line pt-4 text-xs text-tint-tertiary">
        工作模式保留代码执行、文件处理、Skills 和
        MCP；运行命令前仍需确认权限。模型是否支持具体工具或图片输入，以实际调用能力为准。
      </p>
    </div>
  )
}

const answers = {
  refused: '请填写本站生成的完整 API Key，不是登录密码。',
  saved: '个人密钥已保存。现在可以新建任务，使用默认工作模式。',
}

function PersonalKey() {
  const stored = useSettingsStore(settings => settings.providers?.[ORVENNA_PROVIDER_ID]?.apiKey)
  const [typed, type] = useState(stored ?? '')
  const [answer, setAnswer] = useState<keyof typeof answers>()
  const { refetch } = useOrvennaCatalog()

  const save = (event: FormEvent) => {
    event.preventDefault()
    const key = readOrvennaKey(typed)
    if (!key) return setAnswer('refused')
    rendererApplication.settings.updateSettings(settings => withOrvennaKey(settings, key))
    type(key)
    setAnswer('saved')
    void refetch() // The list may have been fetched before there was a provider to keep it.
  }
  return (
    <form className="flex flex-col gap-3" onSubmit={save}>
      <PasswordInput
        label="个人 API Key"
        placeholder={`${ORVENNA_KEY_PREFIX}…`}
        autoComplete="off"
        spellCheck={false}
        className="max-w-md"
        value={typed}
        error={answer === 'refused'}
        autoFocus={!stored}
        data-autofocus={stored ? undefined : true} // The dialog around it hands the focus out once more when it has opened.
        onChange={event => type(event.currentTarget.value)}
        visibilityToggleButtonProps={{ 'aria-label': '显示或隐藏密钥', tabIndex: 0 }}
      />
      <div className="flex flex-wrap gap-2">
        <Button type="submit">保存个人密钥</Button>
        <OutsideButton page={orvennaPages.firstLogin}>首次登录改密</OutsideButton>
        <OutsideButton page={orvennaPages.signIn}>登录并创建密钥</OutsideButton>
      </div>
      <div role="status">
        {answer && (
          <p
            className={`rounded-md px-3 py-2 ${answer === 'saved' ? 'bg-wash-success text-tint-success' : 'bg-wash-error text-tint-error'}`}
          >
            {answers[answer]}
          </p>
        )}
      </div>
    </form>
  )
}

function RecommendedModels() {
  const { isFetching, refetch } = useOrvennaCatalog()
  const stored = useSettingsStore(settings => settings.providers?.[ORVENNA_PROVIDER_ID]?.models)
  const models = stored?.length ? stored : ORVENNA_MODELS
  return (
    <section className="flex flex-col items-start gap-3 *:max-w-full">
      <div className="flex flex-wrap items-center gap-x-4 gap-y-2 *:max-w-full">
        <Button
          variant="default"
          leftSection={<IconRefresh size={16} />}
          loading={isFetching}
          onClick={() => void refetch()}
        >
          刷新推荐模型
        </Button>
        <p className="text-xs text-tint-tertiary">启动后自动获取推荐列表，每 30 分钟同步；离线时沿用上次列表。</p>
      </div>
      <h3 className="mt-3 font-semibold">推荐模型（自动同步）</h3>
      <p className="text-tint-secondary">{models.map(({ modelId, nickname }) => nickname || modelId).join(' · ')}</p>
      <OutsideButton page={orvennaPages.models}>查看模型介绍</OutsideButton>
    </section>
  )
}

function OutsideButton({ page, children }: { page: string; children: string }) {
  return (
    <Button variant="default" rightSection={<IconExternalLink size={15} />} onClick={() => platform.openLink(page)}>
      {children}
    </Button>
  )
}
