export interface BackupProgress {
  phase: 'preparing' | 'sessions' | 'resources' | 'packing' | 'reading' | 'validating' | 'restoring'
  current: number
  total: number
  /** What is being worked on. */
  label?: string | undefined
}

const MILLISECONDS_BETWEEN = 100

/** Passes on the beginning and the end of each phase, and in between no more than people can read. */
export function reportAtTimes(report: (progress: BackupProgress) => void = () => {}): typeof report {
  let phase: BackupProgress['phase'] | undefined
  let next = 0
  return progress => {
    const now = performance.now()
    if (progress.phase === phase && progress.current < progress.total && now < next) return
    phase = progress.phase
    next = now + MILLISECONDS_BETWEEN
    report(progress)
  }
}
