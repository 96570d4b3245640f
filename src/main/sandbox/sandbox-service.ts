import { z } from 'zod'
import {
  EditFileRequestSchema,
  ExecCodeRequestSchema,
  FindFilesRequestSchema,
  InitSandboxRequestSchema,
  KillCommandRequestSchema,
  ListFolderRequestSchema,
  ReadBytesRequestSchema,
  ReadPageRequestSchema,
  RunCommandRequestSchema,
  SandboxSessionRequestSchema,
  SearchFilesRequestSchema,
  WriteFileRequestSchema,
} from '../../shared/sandbox/requests'
import { cleanupStaleCommandOutputCaptures } from '../commands/output/capture'
import { getLogger } from '../logging/logger'
import { checked } from '../startup/door'
import type { Service, ServiceParts } from '../startup/services'
import { checkAvailability } from './confine'
import { execCode } from './execute-code'
import { editFile, findFiles, listDir, readFile, readSandboxFileBytes, searchFiles, writeFile } from './room-files'
import { runSandboxCommand } from './run-command'
import { Sandbox } from './sandbox'

const log = getLogger('sandbox')

/** Closed rooms for what models run. Failures are told in the answers, so that models and people can read them. */
export function createSandboxService({ userData }: ServiceParts): Service {
  const sandbox = new Sandbox(userData)
  return {
    name: 'Sandbox',
    answers: {
      'sandbox:check-availability': () =>
        answer(
          'sandbox:check-availability',
          () => checkAvailability(sandbox.folders),
          reason => ({ available: false, reason }),
        ),
      'sandbox:init-temp': checked(InitSandboxRequestSchema, (_, { sessionId, workingDirectories }) =>
        sandbox.initSandboxWithTempDir(sessionId, workingDirectories),
      ),
      'sandbox:run-command': checked(RunCommandRequestSchema, (_, request) =>
        answer(
          'sandbox:run-command',
          () => runSandboxCommand(sandbox, request),
          stderr => ({ ...failed(stderr), cwd: request.workdir }),
        ),
      ),
      'sandbox:exec-code': checked(ExecCodeRequestSchema, (_, request) =>
        answer('sandbox:exec-code', () => execCode(sandbox, request), failed),
      ),
      'sandbox:kill': checked(KillCommandRequestSchema, (_, request) =>
        sandbox.killRunningCommand(request?.sessionId, request?.toolCallId),
      ),
      'sandbox:reset': checked(SandboxSessionRequestSchema, (_, request) => {
        sandbox.resetSandbox(request?.sessionId)
        return { success: true }
      }),
      'sandbox:read': checked(ReadPageRequestSchema, (_, request) =>
        answer('sandbox:read', () => readFile(sandbox, request), refused),
      ),
      'sandbox:write': checked(WriteFileRequestSchema, (_, request) =>
        answer('sandbox:write', () => writeFile(sandbox, request), refused),
      ),
      'sandbox:edit': checked(EditFileRequestSchema, (_, request) =>
        answer('sandbox:edit', () => editFile(sandbox, request), refused),
      ),
      'sandbox:ls': checked(ListFolderRequestSchema, (_, request) =>
        answer('sandbox:ls', () => listDir(sandbox, request), refused),
      ),
      'sandbox:search': checked(SearchFilesRequestSchema, (_, request) =>
        answer('sandbox:search', () => searchFiles(sandbox, request), refused),
      ),
      'sandbox:find': checked(FindFilesRequestSchema, (_, request) =>
        answer('sandbox:find', () => findFiles(sandbox, request), refused),
      ),
      'sandbox:read-file-bytes': checked(ReadBytesRequestSchema, (_, request) =>
        answer('sandbox:read-file-bytes', () => readSandboxFileBytes(sandbox, request), refused),
      ),
      'sandbox:status': checked(SandboxSessionRequestSchema, (_, request) => sandbox.getStatus(request?.sessionId)),
      'sandbox:resolve-working-dir': checked(z.object({ sessionId: z.string() }), (_, { sessionId }) => ({
        workingDirectory: sandbox.resolveSandboxWorkingDir(sessionId),
      })),
    },
    async start() {
      void cleanUp(sandbox) // nobody waits for it
    },
    stop: () => sandbox.resetAllSessions(),
  }
}

async function cleanUp(sandbox: Sandbox): Promise<void> {
  try {
    await Promise.all([sandbox.cleanupStaleSandboxDirs(), cleanupStaleCommandOutputCaptures(sandbox.folders.captures)])
  } catch (error) {
    log.error('Failed to clean up after old commands:', error)
  }
}

const refused = (error: string) => ({ success: false, error }) as const
const failed = (stderr: string) => ({ stdout: '', stderr, exitCode: 1 })

async function answer<Reply>(channel: string, work: () => Promise<Reply>, toReply: (message: string) => Reply) {
  try {
    return await work()
  } catch (error) {
    log.error(`${channel} failed:`, error)
    return toReply(error instanceof Error ? error.message : String(error))
  }
}
