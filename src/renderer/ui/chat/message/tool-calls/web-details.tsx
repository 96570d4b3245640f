/*
 * Draws the body of a web search call and of a link reading call. Both take the result from
 * `useToolResult`, which swaps in the stored text once it is loaded, then pick out the fields they
 * can show. Values of another shape count as absent, and a failed call shows its error details.
 */
import type { MessageToolCallPart } from '../../../../../shared/session/message'
import { useTranslate } from '../../../../locales/translate'
import { PlainText } from '../../../render/components/plain-text'
import { ToolCallErrorDetails } from './general-details'
import { getFirstStringValue } from './payload'
import { PayloadBlock } from './payload-block'
import { extractSearchResults, SearchSummary } from './search-results'
import { useToolResult } from './use-tool-result'

interface DetailsProps {
  part: MessageToolCallPart
}

export function WebSearchDetails({ part }: DetailsProps) {
  const t = useTranslate()
  // The hook stands before the early return because React needs the same hooks in the same order
  // on each render.
  const { result, isLoading } = useToolResult(part)
  if (part.state === 'error') return <ToolCallErrorDetails part={part} />
  const results = extractSearchResults(result)
  return (
    <>
      <SearchSummary args={part.args} results={results} />
      {part.state === 'result' && !isLoading && results.length === 0 && (
        <p className="text-sm text-tint-tertiary">{t('Search unsuccessful')}</p>
      )}
    </>
  )
}

/** The address of a page and the text that was read there. */
export function ParseLinkDetails({ part }: DetailsProps) {
  const { result } = useToolResult(part)
  // The address in the result wins; the one asked for fills in while there is no result, or when
  // the call failed.
  const address = getFirstStringValue(result, ['url']) ?? getFirstStringValue(part.args, ['url'])
  const text = getFirstStringValue(result, ['content'])
  return (
    <>
      {address && (
        <p dir="ltr" className="text-start text-xs wrap-anywhere text-tint-tertiary select-text">
          {address}
        </p>
      )}
      {part.state === 'error' ? (
        <ToolCallErrorDetails part={part} />
      ) : (
        text && (
          <PayloadBlock className="max-h-100 font-sans [unicode-bidi:plaintext]">
            <PlainText text={text} />
          </PayloadBlock>
        )
      )}
    </>
  )
}
