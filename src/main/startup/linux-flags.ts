// What the browser must do without on some Linux machines: graphics hardware and shared memory.
import { existsSync, readFileSync } from 'node:fs'
import { log } from '../logging/logger'

const TRUTHY_ENV_VALUES = ['1', 'true', 'yes', 'on']

type Environment = Record<string, string | undefined>

export function getLinuxRuntimeFlags(environment: Environment = process.env, inContainer = detectContainerEnvironment) {
  const container = inContainer(environment)
  const automated = isTruthyEnv(environment.CI)
  // An empty variable counts as no display, just like one that is not set.
  const noDisplay = !environment.DISPLAY && !environment.WAYLAND_DISPLAY
  // Forcing graphics outweighs every reason against it, but leaves shared memory alone: CI=1 with
  // PARLANE_FORCE_GPU=on gives disableGpu=false and disableDevShmUsage=true.
  const disableGpu =
    !isTruthyEnv(environment.PARLANE_FORCE_GPU) &&
    (isTruthyEnv(environment.PARLANE_DISABLE_GPU) || automated || container || noDisplay)
  const disableDevShmUsage = automated || container
  log.info(`[Linux startup flags] disableGpu=${disableGpu}, disableDevShmUsage=${disableDevShmUsage}`)
  return { disableGpu, disableDevShmUsage }
}

export function isTruthyEnv(value: string | undefined): boolean {
  // " Yes " becomes "yes" and counts; an unset variable becomes "", which is not in the list.
  return TRUTHY_ENV_VALUES.includes(value?.trim().toLowerCase() ?? '')
}

export function detectContainerEnvironment(environment: Environment = process.env): boolean {
  // CONTAINER must be exactly "docker", while any host that is not empty will do for Kubernetes.
  // The file of process 1 is read only when none of the three holds.
  if (environment.CONTAINER === 'docker' || environment.KUBERNETES_SERVICE_HOST || existsSync('/.dockerenv'))
    return true
  try {
    return /docker|containerd|kubepods|podman|lxc/i.test(readFileSync('/proc/1/cgroup', 'utf8'))
  } catch {
    return false // unreadable: no container
  }
}
