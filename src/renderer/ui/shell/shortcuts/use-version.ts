import { useEffect, useState } from 'react'
import { platform } from '../../../platform/desktop/platform'
import { getLogger } from '../../../platform/logging/logger'

const log = getLogger('version')
const INTERVAL = 2 * 60 * 60 * 1000

/** The program's version, for the places that name it. */
export function useVersion() {
  const [version, setVersion] = useState('')
  useEffect(() => {
    let isShown = true
    const read = async () => {
      try {
        await Promise.all([platform.getConfig(), platform.getSettings()])
        const current = await platform.getVersion()
        if (isShown) setVersion(current)
      } catch (error) {
        log.warn('The version could not be read:', error)
      }
    }
    void read()
    const timer = setInterval(read, INTERVAL)
    return () => {
      isShown = false
      clearInterval(timer)
    }
  }, [])
  return {
    version,
    versionLoaded: version !== '',
    // The help is left out of builds for Android, which this is not.
    isExceeded: false,
    isExceededResolved: true,
    needCheckUpdate: false,
  }
}
