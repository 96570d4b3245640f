import { useLanguage } from '../../../platform/settings/current-settings'

interface ChineseTextProps {
  children: string
  /** The same in the language of the interface. */
  translation: string
}

/**
 * What the model service says to its people stands in Chinese, whatever the language of the interface. Where that is
 * another one, the translation follows, smaller: nobody has to read Chinese to get along.
 */
export function ChineseText({ children, translation }: ChineseTextProps) {
  const isRead = useLanguage().startsWith('zh')
  return (
    <>
      <span className="block">
        <bdi lang="zh-Hans" dir="ltr">
          {children}
        </bdi>
      </span>
      {!isRead && <span className="chinese-text-translation">{translation}</span>}
    </>
  )
}
