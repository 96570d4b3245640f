import { useLanguage } from '../../../platform/settings/current-settings'

interface ChineseTextProps {
  children: string
  /** The same in the language of the interface. */
  translation: string
}

/**
 * What the model service says to its people stands in Simplified Chinese, whatever the language of the interface. Where
 * that is another one, the translation follows, smaller: nobody has to read Simplified Chinese to get along.
 */
export function ChineseText({ children, translation }: ChineseTextProps) {
  const isRead = useLanguage() === 'zh-Hans'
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
