import { useAtomValue } from 'jotai'
import { useState } from 'react'
import { initLogAtom } from '../../platform/logging/logger'

/** What people see when the start takes long. It comes before the settings, so it knows no language but English. */
export function InitPage() {
  const [isLogShown, showLog] = useState(false)
  return (
    <div className="flex flex-col items-center gap-2 text-tint-secondary">
      <p>loading...</p>
      <button type="button" className="cursor-pointer text-tint-brand underline" onClick={() => showLog(!isLogShown)}>
        {isLogShown ? 'Hide Loading Log' : 'Show Loading Log'}
      </button>
      {isLogShown && <LoadingLog />}
    </div>
  )
}

function LoadingLog() {
  const lines = useAtomValue(initLogAtom)
  return (
    <pre className="max-h-[40vh] max-w-[90vw] overflow-auto rounded-md bg-background-secondary p-3 text-start text-xs select-text">
      {lines.toReversed().join('\n')}
    </pre>
  )
}
