import { ChineseText } from '../../render/components/chinese-text'

/** For a title bar, in which both languages have room. */
export function ChineseTitle(text: { translation: string; children: string }) {
  return (
    <h1 className="leading-tight font-semibold max-sm:text-center [&>*]:truncate">
      <ChineseText {...text} />
    </h1>
  )
}
