/*
 * Leads new users from their first sign-in to their first tasks. The steps are plain data, each
 * with a Chinese title and text and the English for both, and the page draws them in the order of
 * the array. Below them, one button opens the provider settings within the program, where the key
 * is entered, and two others are for the Orvenna pages about models and signing in. A note on what
 * has to be installed closes the page.
 */
import { Button } from '@mantine/core'
import { IconKey } from '@tabler/icons-react'
import { useTranslate } from '../../../locales/translate'
import { settingsNavigation } from '../../../platform/ui-state/settings-navigation'
import { ChineseText } from '../../render/components/chinese-text'
import { Page } from '../../render/frame/page'
import { orvennaPages } from '../../settings/model-service/orvenna-pages'
import { OutsideButton } from '../../settings/model-service/outside-button'
import { ChineseTitle } from './chinese-title'

/** In the order in which people need it. */
const steps = [
  {
    title: '首次登录',
    titleTranslation: 'First sign-in',
    text: '使用所在机构发放的账号登录 Orvenna 网站，修改初始密码，创建个人 API Key，然后保存到客户端的模型服务设置中。',
    translation:
      'Sign in on the Orvenna website with the account that your organization has given you, and change the first password. Create a personal API key there and save it in the provider settings of this program.',
  },
  {
    title: '工作模式与对话模式',
    titleTranslation: 'Work mode and chat mode',
    text: '新对话默认使用工作模式。通过输入框旁的模式按钮可以切换到对话模式，并设置代码执行、工作目录、Skills、MCP 和联网搜索。',
    translation:
      'New chats begin in work mode. The mode button at the message box switches to chat mode. It is also where you set code execution, the working folder, skills, MCP and web search.',
  },
  {
    title: '处理本地文件',
    titleTranslation: 'Work with your files',
    text: '先选择工作目录，再说明目标，并附上图片、文档或数据文件。批准命令之前，请逐条查看。',
    translation:
      'Choose the working folder first, then say what you want to achieve. Attach images, documents or data files. Read each command before you allow it.',
  },
  {
    title: '选择模型',
    titleTranslation: 'The right model',
    text: '日常问答、翻译和总结适合用快速模型，编程、推理和长篇写作适合用能力更强的模型。询问图片内容时，请选择支持视觉输入的模型。',
    translation:
      'Quick models are good for everyday questions, translations and summaries, the strongest ones for programming, reasoning and long texts. Questions about images need a model with vision.',
  },
  {
    title: '了解用量',
    titleTranslation: 'What counts as usage',
    text: '工作模式会多次调用模型。对话历史和工具返回的结果都会计入模型输入。开始新任务时新建对话，可以减少用量。',
    translation:
      'In work mode the model is asked several times. The history of the chat and the results of tools all count as input. A new chat for each new task keeps that small.',
  },
] as const

/**
 * The number of a step comes from its place in the array: index 0 shows 1, and the fifth entry
 * shows 5. Moving or inserting a step therefore renumbers the rest by itself. The Chinese title
 * serves as React's key, so no two steps may share one. `as const` on the array keeps every text
 * as a literal type, so `t` is given the exact keys instead of any string.
 */
export function GuidePage() {
  const t = useTranslate()
  // The round numbers are hidden from screen readers, as the ordered list already conveys the
  // position. As on the about page, the Chinese stands in place and the English goes through `t`,
  // so both have to be edited together. The button for the key uses `settingsNavigation` and a
  // path, so it depends on the provider settings staying at `/provider`, while the outside buttons
  // name their targets through `orvennaPages`.
  return (
    <Page title={<ChineseTitle translation={t('Orvenna user guide')}>Orvenna 使用指南</ChineseTitle>}>
      <div className="mx-auto flex max-w-[900px] flex-col gap-8 p-6 max-sm:p-4">
        <h2 className="text-2xl font-semibold text-balance max-sm:text-xl">
          <ChineseText translation={t('From a conversation to a finished task')}>从对话到完成任务</ChineseText>
        </h2>
        <ol className="flex flex-col gap-6">
          {steps.map(({ title, titleTranslation, text, translation }, index) => (
            <li key={title} className="flex gap-4">
              <span
                aria-hidden
                className="grid size-8 shrink-0 place-content-center rounded-full bg-wash-brand font-semibold text-tint-brand"
              >
                {index + 1}
              </span>
              <div className="flex min-w-0 flex-col gap-1 pt-1">
                <h3 className="font-semibold">
                  <ChineseText translation={t(titleTranslation)}>{title}</ChineseText>
                </h3>
                <p className="text-pretty text-tint-secondary">
                  <ChineseText translation={t(translation)}>{text}</ChineseText>
                </p>
              </div>
            </li>
          ))}
        </ol>
        <div className="flex flex-wrap gap-2">
          <Button
            leftSection={<IconKey size={16} />}
            onClick={() => settingsNavigation.navigateToSettings('/provider')}
          >
            <ChineseText translation={t('Enter your Orvenna key')}>设置 Orvenna 个人密钥</ChineseText>
          </Button>
          <OutsideButton page={orvennaPages.models} translation={t('Read about the models')}>
            查看模型介绍
          </OutsideButton>
          <OutsideButton page={orvennaPages.signIn} translation={t('Sign in and create a key')}>
            登录并创建密钥
          </OutsideButton>
        </div>
        <p className="border-t border-line pt-4 text-xs text-pretty text-tint-tertiary">
          <ChineseText
            translation={t(
              'Python, MATLAB and some tools need what is installed on your computer, or MCP servers that you have set up. On Windows, PowerShell and the basic file tools work as they are; Bash needs Git Bash or WSL.',
            )}
          >
            Python、MATLAB 和部分工具取决于本机环境或您配置的 MCP 服务器。在 Windows 上，PowerShell
            和基本文件工具可以直接使用；Bash 需要 Git Bash 或 WSL。
          </ChineseText>
        </p>
      </div>
    </Page>
  )
}
