/*
 * Shows the page where people enter their key for the model service, see its recommended models
 * and find the way to other providers. The settings store links the parts: saving a key writes the
 * provider's record and then asks for the catalog again, while the list of models is read from
 * that same record and not from the answer to the request. Until the record holds models, a
 * built-in list stands in. Fixed texts are given in Chinese together with a translation.
 */
import { Button, PasswordInput } from '@mantine/core'
import { IconRefresh } from '@tabler/icons-react'
import { type FormEvent, useState } from 'react'
import { ORVENNA_MODELS, ORVENNA_PROVIDER_ID, ORVENNA_PROVIDER_SETTINGS } from '../../../../shared/providers/orvenna'
import { useTranslate } from '../../../locales/translate'
import { useOrvennaCatalog } from '../../../models/lists/use-orvenna-catalog'
import { rendererApplication } from '../../../platform/application'
import { featureFlags } from '../../../platform/feature-flags'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import { ChineseText } from '../../render/components/chinese-text'
import { TestId } from '../../test-ids'
import { AccountLink } from '../account/account-link'
import { orvennaPages } from './orvenna-pages'
import { OtherProviders } from './other-providers'
import { OutsideButton } from './outside-button'
import { ORVENNA_KEY_PREFIX, readOrvennaKey, withOrvennaKey } from './save-orvenna-key'

/** Where people enter the key of the model service. */
export function ModelService() {
  const t = useTranslate()
  // The address comes from the constant settings and not from the store, so the text names the
  // same host that withOrvennaKey writes beside the key, whatever host was stored before.
  const { apiHost } = ORVENNA_PROVIDER_SETTINGS
  return (
    <div className="flex flex-col gap-8">
      <header className="flex flex-col gap-2">
        <h2 className="text-xl font-semibold">
          <ChineseText translation={t('Orvenna model service')}>Orvenna 模型服务</ChineseText>
        </h2>
        <p className="text-tint-secondary">
          <ChineseText
            translation={t(
              'The address of the service is always {{address}}. Use an API key that you created with your own account on the Orvenna website.',
              { address: apiHost },
            )}
          >
            {`服务地址固定为 ${apiHost}，请使用您在 Orvenna 网站的个人账号中创建的 API Key。`}
          </ChineseText>
        </p>
      </header>
      <PersonalKey />
      <RecommendedModels />
      <OtherProviders />
      <AccountLink />
      {featureFlags.agentMode && (
        <p className="border-t border-line pt-4 text-xs text-tint-tertiary">
          <ChineseText
            translation={t(
              'Work mode can run code, work with files and use skills and MCP; you are still asked before a command runs. Whether a model can use a tool or see pictures shows when it is used.',
            )}
          >
            工作模式保留代码执行、文件处理、Skills 和
            MCP；运行命令前仍需确认权限。模型是否支持具体工具或图片输入，以实际调用能力为准。
          </ChineseText>
        </p>
      )}
    </div>
  )
}

/**
 * PersonalKey keeps one of these two objects itself in its state, not a copy. The field is marked
 * as wrong by comparing identity with answers.refused, so an equal but newly made object would
 * show the text without marking the field.
 */
const answers = {
  refused: {
    text: '请填写本站生成的完整 API Key，不是登录密码。',
    translation: 'Please enter the whole API key that the website created, not your password.',
    className: 'bg-wash-error text-tint-error',
  },
  saved: {
    text: '个人密钥已保存。现在可以新建任务，使用默认工作模式。',
    translation: 'Your key is saved. You can start a new chat now; work mode is on by default.',
    className: 'bg-wash-success text-tint-success',
  },
} as const

/**
 * The field works on its own draft, and the store changes only on submit, after readOrvennaKey has
 * accepted the draft.
 */
function PersonalKey() {
  const t = useTranslate()
  const stored = useSettingsStore(settings => settings.providers?.[ORVENNA_PROVIDER_ID]?.apiKey)
  // The stored key is only the starting value. A later change in the store does not replace what
  // is in the field.
  const [typed, type] = useState(stored ?? '')
  // Undefined until the first submit. Typing does not clear it, so an answer stays on screen until
  // the next submit sets another one.
  const [answer, setAnswer] = useState<(typeof answers)[keyof typeof answers]>()
  const { refetch } = useOrvennaCatalog()

  // The order matters: check the key, store it, show it as stored, then fetch. Without
  // preventDefault the browser would submit the form itself and load the page anew.
  const save = (event: FormEvent) => {
    event.preventDefault()
    // Blanks around the key are dropped here. After the prefix 20 to 200 characters must follow:
    // 19 give null, 20 give the key.
    const key = readOrvennaKey(typed)
    // Leaves before anything is written, so a key that was stored earlier stays in use. An empty
    // field ends here too, which means that this form can't remove a key.
    if (!key) return setAnswer(answers.refused)
    // The change is worked out from the settings handed to the callback, so other providers in
    // them are kept.
    rendererApplication.settings.updateSettings(settings => withOrvennaKey(settings, key))
    // Replaces the draft with the trimmed key, so that the field shows exactly what was stored.
    type(key)
    setAnswer(answers.saved)
    void refetch() // The list may have been fetched before there was a provider to keep it.
  }
  return (
    <form className="flex flex-col gap-3" onSubmit={save}>
      <PasswordInput
        label={<ChineseText translation={t('Personal API key')}>个人 API Key</ChineseText>}
        data-testid={TestId.settings.providerApiKey}
        placeholder={`${ORVENNA_KEY_PREFIX}…`}
        autoComplete="off"
        spellCheck={false}
        className="max-w-md"
        value={typed}
        error={answer === answers.refused}
        autoFocus={!stored}
        data-autofocus={stored ? undefined : true} // The dialog around it hands the focus out once more when it has opened.
        onChange={event => type(event.currentTarget.value)}
        visibilityToggleButtonProps={{ 'aria-label': `显示或隐藏密钥 ${t('Show or hide the key')}`, tabIndex: 0 }}
      />
      <div className="flex flex-wrap gap-2">
        <Button type="submit">
          <ChineseText translation={t('Save key')}>保存个人密钥</ChineseText>
        </Button>
        <OutsideButton page={orvennaPages.firstLogin} translation={t('First sign-in: change password')}>
          首次登录改密
        </OutsideButton>
        <OutsideButton page={orvennaPages.signIn} translation={t('Sign in and create a key')}>
          登录并创建密钥
        </OutsideButton>
      </div>
      <div role="status">
        {answer && (
          <p className={`rounded-md px-3 py-2 ${answer.className}`}>
            <ChineseText translation={t(answer.translation)}>{answer.text}</ChineseText>
          </p>
        )}
      </div>
    </form>
  )
}

/**
 * Shows names only; nothing can be chosen here. The button asks for a new catalog and shows that
 * it is loading for as long as isFetching is true.
 */
function RecommendedModels() {
  const t = useTranslate()
  const { isFetching, refetch } = useOrvennaCatalog()
  const stored = useSettingsStore(settings => settings.providers?.[ORVENNA_PROVIDER_ID]?.models)
  // Testing the length covers a missing record, a missing list and an empty one alike: each falls
  // back to ORVENNA_MODELS. A stored list with one model is shown as it is, without the built-in
  // ones added. An empty nickname gives way to the model's ID below.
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
          <ChineseText translation={t('Refresh recommended models')}>刷新推荐模型</ChineseText>
        </Button>
        <p className="text-xs text-tint-tertiary">
          <ChineseText
            translation={t('The list is fetched at the start and every 30 minutes. Offline, the last one stays.')}
          >
            启动后自动获取推荐列表，每 30 分钟同步；离线时沿用上次列表。
          </ChineseText>
        </p>
      </div>
      <h3 className="mt-3 font-semibold">
        <ChineseText translation={t('Recommended models (updated automatically)')}>推荐模型（自动同步）</ChineseText>
      </h3>
      <p className="text-tint-secondary">{models.map(({ modelId, nickname }) => nickname || modelId).join(' · ')}</p>
      <OutsideButton page={orvennaPages.models} translation={t('Read about the models')}>
        查看模型介绍
      </OutsideButton>
    </section>
  )
}
