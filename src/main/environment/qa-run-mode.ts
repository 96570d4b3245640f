// The QA run mode: a start that is driven from outside over the debugging port, with folders of its own.
import { mkdirSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { isAbsolute, join, parse, resolve, sep } from 'node:path'

const QA_TASK_ID_PATTERN = /^[A-Za-z\d][\w-]{0,127}$/
const NAMESPACE = 'parlane-qa'

type Environment = Record<string, string | undefined>

export interface QaPaths {
  taskRoot: string
  logsDir: string
  mainLogFile: string
  tempDir: string
  sandboxTmpRoot: string
  sandboxArtifactsRoot: string
}

/** Checks the whole set-up; with the mode off the launch arguments and paths are null. */
export function getParlaneQaPreflight(args: readonly string[] = process.argv, environment: Environment = process.env) {
  return {
    launchArguments: getParlaneQaLaunchArguments(args, environment),
    paths: getParlaneQaPaths(environment),
    runtime: getParlaneQaRuntime(environment),
  }
}

export function getParlaneQaRuntime(environment: Environment = process.env) {
  const enabled = environment.PARLANE_QA === '1'
  return { enabled, taskId: enabled ? validateQaTaskId(environment) : null }
}

export function getParlaneQaTaskId(environment: Environment = process.env): string | null {
  return getParlaneQaRuntime(environment).taskId
}

export function validateQaTaskId(environment: Environment): string {
  const taskId = environment.PARLANE_QA_TASK_ID
  if (!taskId) throw new Error('PARLANE_QA_TASK_ID is required when PARLANE_QA=1')
  if (!QA_TASK_ID_PATTERN.test(taskId)) {
    throw new Error(
      'PARLANE_QA_TASK_ID must be 1-128 characters and contain only ASCII letters, numbers, underscores, or hyphens',
    )
  }
  return taskId
}

export function getParlaneQaLaunchArguments(
  args: readonly string[] = process.argv,
  environment: Environment = process.env,
): { cdpPort: number; userDataDir: string } | null {
  if (!getParlaneQaRuntime(environment).enabled) return null
  const port = readCommandLineOption(args, 'remote-debugging-port') ?? ''
  const cdpPort = /^\d+$/.test(port) ? Number(port) : 0
  if (cdpPort < 1 || cdpPort > 65535) {
    throw new Error('PARLANE_QA=1 requires --remote-debugging-port with a port between 1 and 65535')
  }
  const userDataDir = readCommandLineOption(args, 'user-data-dir')
  if (!userDataDir || !isAbsolute(userDataDir)) {
    throw new Error('PARLANE_QA=1 requires --user-data-dir with an absolute profile path')
  }
  return { cdpPort, userDataDir: resolve(userDataDir) }
}

export function getParlaneQaPaths(environment: Environment = process.env): QaPaths | null {
  const { taskId } = getParlaneQaRuntime(environment)
  if (!taskId) return null
  const taskRoot = resolveTaskRoot(environment.PARLANE_QA_TASK_ROOT || join(tmpdir(), NAMESPACE, taskId))
  const logsDir = join(taskRoot, 'logs')
  return {
    taskRoot,
    logsDir,
    mainLogFile: join(logsDir, 'main.log'),
    tempDir: join(taskRoot, 'tmp'),
    sandboxTmpRoot: join(taskRoot, 'parlane-sandbox', 'tmp'),
    sandboxArtifactsRoot: join(taskRoot, 'parlane-sandbox', 'artifacts'),
  }
}

/** Makes the task's folders and points this process and its children to them. */
export function prepareQaFolders(paths: QaPaths): void {
  for (const folder of [paths.logsDir, paths.tempDir, paths.sandboxTmpRoot, paths.sandboxArtifactsRoot]) {
    mkdirSync(folder, { recursive: true })
  }
  process.env.PARLANE_QA_TASK_ROOT = paths.taskRoot
  for (const name of ['TMPDIR', 'TMP', 'TEMP']) process.env[name] = paths.tempDir
}

/** Reads "--name=value" or "--name value". */
export function readCommandLineOption(args: readonly string[], name: string): string | null {
  const prefix = `--${name}=`
  const joined = args.find(argument => argument.startsWith(prefix))
  if (joined !== undefined) return joined.slice(prefix.length)
  const index = args.indexOf(`--${name}`)
  return index < 0 ? null : (args[index + 1] ?? null)
}

/** The folder is emptied by whoever drives the run, so it must lie where nothing else does. */
function resolveTaskRoot(path: string): string {
  const taskRoot = resolve(path)
  const segments = taskRoot.slice(parse(taskRoot).root.length).split(sep)
  const namespace = segments.lastIndexOf(NAMESPACE)
  const inNamespace = namespace >= 0 && namespace < segments.length - 1
  if (!isAbsolute(path) || !inNamespace || !QA_TASK_ID_PATTERN.test(segments.at(-1) ?? '')) {
    throw new Error('PARLANE_QA_TASK_ROOT must be an absolute task directory under a parlane-qa namespace')
  }
  return taskRoot
}
