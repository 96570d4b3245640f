/*
 * Tells what this program is, which version runs and where updates are found. Each text is given
 * twice, in Chinese as the children and in English as the key that `t` translates, and
 * `ChineseText` or the button receives both.
 */
import icon from '../../../../../assets/icon.svg'
import { useTranslate } from '../../../locales/translate'
import { ChineseText } from '../../render/components/chinese-text'
import { Page } from '../../render/frame/page'
import { orvennaPages } from '../../settings/model-service/orvenna-pages'
import { OutsideButton } from '../../settings/model-service/outside-button'
import { useVersion } from '../shortcuts/use-version'
import { ChineseTitle } from './chinese-title'

/**
 * The two wordings are not linked by anything but their place here, so a change to one needs the
 * same change to the other. Rewording the English also changes the key that is looked up. The icon
 * has an empty `alt` because the heading below already names the program, which a screen reader
 * would otherwise read twice.
 */
export function AboutPage() {
  const t = useTranslate()
  const { version } = useVersion()
  return (
    <Page title={<ChineseTitle translation={t('About Orvenna')}>关于 Orvenna</ChineseTitle>}>
      <div className="mx-auto flex min-h-full max-w-xl flex-col items-center justify-center gap-5 p-6 text-center text-pretty">
        <img src={icon} alt="" width={72} height={72} draggable={false} />
        <h2 className="min-h-7 text-xl font-semibold">Orvenna Parlane {version}</h2>
        <p>
          <ChineseText
            translation={t(
              'This is Parlane for the users of Orvenna, with work mode, file processing, tool calls, skills, MCP and chat. Work mode is on by default.',
            )}
          >
            面向 Orvenna 用户的 Parlane，提供工作模式、文件处理、工具调用、Skills、MCP 和对话功能，默认使用工作模式。
          </ChineseText>
        </p>
        <OutsideButton page={orvennaPages.home} translation={t('User guide and models')}>
          使用指南与模型介绍
        </OutsideButton>
        <p className="text-xs text-tint-tertiary">
          <ChineseText
            translation={t(
              'This version does not update itself and sends no telemetry. Updates are on the Orvenna website.',
            )}
          >
            此版本没有自动更新渠道，也不包含遥测。请从 Orvenna 网站获取更新。
          </ChineseText>
        </p>
      </div>
    </Page>
  )
}
