import NiceModal, { useModal } from '@ebay/nice-modal-react'
import { type FunctionComponent, useState } from 'react'

/**
 * A dialog for `registerDialog` that begins anew each time it opens. One that opens again while it still fades away
 * would else go on with what was written or chosen before, maybe for something else, and below what has opened since.
 */
export function createFreshDialog<Properties extends object>(Dialog: FunctionComponent<Properties>) {
  return NiceModal.create((properties: Properties) => {
    const { args } = useModal() // Another record with each opening.
    const [opening, setOpening] = useState({ args, count: 0 })
    if (opening.args !== args) setOpening({ args, count: opening.count + 1 })
    return <Dialog key={opening.count} {...properties} />
  })
}
