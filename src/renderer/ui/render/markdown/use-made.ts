import { createContext, use, useEffect, useMemo, useState } from 'react'
import type { Maker } from './keep-results'
import { useIsOnPage } from './use-is-on-page'

/** Where a text is written to a file nothing arrives later. What is missing is noted here, to be made before it is written anew. */
export const MissingResults = createContext<(() => Promise<unknown>)[]>([])

/** What is known is there at once, all else when it has been made. A request is known by itself: memoise it. */
export function useMade<Request, Result>(maker: Maker<Request, Result>, request: Request): Result | undefined {
  const known = useMemo(() => maker.getKnown(request), [maker, request])
  const [arrived, setArrived] = useState<{ request: Request; result?: Result }>()
  const isKnown = known !== undefined
  const isOnPage = useIsOnPage()
  const missing = use(MissingResults)
  if (!isKnown && !isOnPage) missing.push(() => maker.make(request))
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
