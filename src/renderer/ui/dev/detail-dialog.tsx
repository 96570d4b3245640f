import { type ReactNode, useState } from 'react'
import { AdaptiveModal } from '../render/components/adaptive-modal'

interface DetailDialogProps<Detail> {
  /** Open while there is one. */
  detail: Detail | undefined
  titleOf: (detail: Detail) => string
  children: (detail: Detail) => ReactNode
  onClose: () => void
}

/** All about one entry of a list. */
export function DetailDialog<Detail>({ detail, titleOf, children, onClose }: DetailDialogProps<Detail>) {
  // While the dialog fades away, what it was about stays.
  const [shown, setShown] = useState(detail)
  if (detail !== undefined && detail !== shown) setShown(detail)
  return (
    <AdaptiveModal
      opened={detail !== undefined}
      onClose={onClose}
      onExitTransitionEnd={() => setShown(undefined)}
      size="xl"
      title={<span className="line-clamp-3 wrap-anywhere">{shown !== undefined && titleOf(shown)}</span>}
    >
      <div lang="en" dir="ltr">
        {shown !== undefined && children(shown)}
      </div>
    </AdaptiveModal>
  )
}
