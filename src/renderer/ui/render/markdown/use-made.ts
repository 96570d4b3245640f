import { useEffect, useMemo, useState } from 'react'
import type { Maker } from './keep-results'

/** What is known is there at once, all else when it has been made. A request is known by itself: memoise it. */
export function useMade<Request, Result>(maker: Maker<Request, Result>, request: Request): Result | undefined {
  const known = useMemo(() => maker.getKnown(request), [maker, request])
  const [arrived, setArrived] = useState<{ request: Request; result?: Result }>()
  const isKnown = known !== undefined
  useEffect(() => {
    if (isKnown) return undefined
    let wanted = true
    void maker.make(request).then(result => {
      if (wanted) setArrived({ request, result })
    })
    return () => {
      wanted = false
    }
  }, [isKnown, maker, request])
  return known ?? (arrived?.request === request ? arrived.result : undefined)
}
