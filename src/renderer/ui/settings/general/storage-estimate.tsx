import { useEffect, useState } from 'react'
import { formatFileSize } from '../../../engine/context/attachment-text'

const describeSize = (bytes: number | undefined) => (bytes ? formatFileSize(bytes) : '0')

/** For whoever looks for a fault: how much room the browser gives to what the page stores. */
export function StorageEstimate() {
  const [text, setText] = useState('')
  useEffect(() => {
    const { storage } = navigator
    void Promise.all([storage.persisted(), storage.estimate()]).then(([isPersisted, { quota, usage }]) =>
      setText(
        `Storage persisted: ${isPersisted}; Storage Estimate: { quota: ${describeSize(quota)}, usage: ${describeSize(usage)} }`,
      ),
    )
  }, [])
  return (
    <p dir="ltr" className="text-xs text-tint-tertiary">
      {text}
    </p>
  )
}
