/*
 * Connects the sandbox to the channels by which pages ask for it. A handler is paired by `checked`
 * with the schema of its request and passes it to a function that works on the one `Sandbox` made
 * here, so sessions opened by `sandbox:init-temp` serve the later requests. Work that can fail
 * mostly goes through `answer`, which logs the error and returns a reply in the shape that the
 * channel's caller expects. Starting sets off the removal of old leftovers without waiting for it;
 * stopping ends the sessions first and then the preview server.
 */
import { z } from 'zod'
import { getErrorMessage } from '../../../shared/errors/error-status'
import {
  CopyArtifactsRequestSchema,
  EditFileRequestSchema,
  ExecCodeRequestSchema,
  ExportFileRequestSchema,
  InitSandboxRequestSchema,
  KillCommandRequestSchema,
  ListFolderRequestSchema,
  NamedFileRequestSchema,
  PersistArtifactRequestSchema,
  ReadBytesRequestSchema,
  ReadPageRequestSchema,
  RunCommandRequestSchema,
  SandboxSessionRequestSchema,
  SearchFilesRequestSchema,
  SeedBlobsRequestSchema,
  WriteFileRequestSchema,
} from '../../../shared/sandbox/requests'
import { cleanupStaleCommandOutputCaptures } from '../../commands/output/capture'
import { runningCommands } from '../../commands/running-commands'
import { checked } from '../../door/door'
import type { Service, ServiceParts } from '../../door/services'
import { getLogger } from '../../logging/logger'
import {
  copySessionArtifacts,
  hasSessionArtifacts,
  persistSandboxArtifact,
  removeSessionArtifacts,
} from './artifacts/artifact-store'
import { PreviewServer } from './artifacts/preview-server'
import { checkAvailability, closeOldRooms } from './confine'
import { execCode } from './execute-code'
import { exportFileFromSandbox } from './export-file'
import { findNamedFile, openNamedFile, readNamedFile } from './named-files'
import { editFile, listDir, readFile, readSandboxFileBytes, searchFiles, writeFile } from './room-files'
import { runSandboxCommand } from './run-command'
import { Sandbox } from './sandbox'
import { seedBlobsToSandbox } from './seed-attachments'

const log = getLogger('sandbox')

/** Closed rooms for what models run. Failures are told in the answers, so that models and people can read them. */
export function createSandboxService({ userData, store, shell }: ServiceParts): Service {
  const sandbox = new Sandbox(userData)
  // One function for all requests, not a new one each time: an `AbortSignal` keeps the same
  // listener once, however often a page opens sessions.
  const endAll = () => void runningCommands.stopAll('room')
  const previews = new PreviewServer(sandbox)
  return {
    name: 'Sandbox',
    answers: {
      'sandbox:check-availability': () =>
        answer(
          'sandbox:check-availability',
          () => checkAvailability(sandbox.folders),
          reason => ({ available: false, reason }),
        ),
      'sandbox:init-temp': checked(InitSandboxRequestSchema, ({ pageGone }, { sessionId, workingDirectories }) => {
        // When the page goes, everything running under `room` is stopped, not just the commands of
        // this session.
        pageGone.addEventListener('abort', endAll)
        // Not wrapped in `answer`: the result tells by its own `success` whether the room was
        // opened, and an error thrown here isn't turned into a reply at this place.
        return sandbox.initSandboxWithTempDir(sessionId, workingDirectories)
      }),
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
        // The request may be missing altogether, hence `?.`; the sandbox then gets undefined for
        // the session.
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
      'sandbox:read-file-bytes': checked(ReadBytesRequestSchema, (_, request) =>
        answer('sandbox:read-file-bytes', () => readSandboxFileBytes(sandbox, request), refused),
      ),
      'sandbox:find-named-file': checked(NamedFileRequestSchema, (_, request) =>
        answer(
          'sandbox:find-named-file',
          async () => ({ place: await findNamedFile(sandbox, request) }),
          () => ({ place: null }),
        ),
      ),
      'sandbox:open-named-file': checked(NamedFileRequestSchema, (_, request) =>
        answer('sandbox:open-named-file', () => openNamedFile(sandbox, request, shell), refused),
      ),
      'sandbox:read-named-file': checked(NamedFileRequestSchema, (_, request) =>
        answer('sandbox:read-named-file', () => readNamedFile(sandbox, request), refused),
      ),
      'sandbox:seed-blobs': checked(SeedBlobsRequestSchema, (_, request) =>
        answer(
          'sandbox:seed-blobs',
          () => seedBlobsToSandbox(sandbox, store.blobs, request),
          error => ({ ...refused(error), results: [] }),
        ),
      ),
      'sandbox:export-file': checked(ExportFileRequestSchema, (_, request) =>
        answer(
          'sandbox:export-file',
          () => exportFileFromSandbox(sandbox, request, (...choice) => shell.chooseSavePath(...choice)),
          refused,
        ),
      ),
      'sandbox:persist-artifact': checked(PersistArtifactRequestSchema, (_, request) =>
        answer('sandbox:persist-artifact', () => persistSandboxArtifact(sandbox, request), refused),
      ),
      'sandbox:has-artifacts': checked(OfSession, (_, { sessionId }) => ({
        has: hasSessionArtifacts(sandbox, sessionId),
      })),
      'sandbox:copy-artifacts': checked(CopyArtifactsRequestSchema, (_, request) =>
        answer('sandbox:copy-artifacts', () => copySessionArtifacts(sandbox, request), refused),
      ),
      'sandbox:remove-artifacts': checked(OfSession, (_, { sessionId }) =>
        answer('sandbox:remove-artifacts', () => removeSessionArtifacts(sandbox, sessionId), refused),
      ),
      'sandbox:create-html-preview': checked(z.object({ filePath: z.string() }), (_, { filePath }) =>
        answer('sandbox:create-html-preview', () => previews.createSandboxHtmlPreviewUrl(filePath), refused),
      ),
      'sandbox:status': checked(SandboxSessionRequestSchema, (_, request) => sandbox.getStatus(request?.sessionId)),
      'sandbox:resolve-working-dir': checked(OfSession, (_, { sessionId }) => ({
        workingDirectory: sandbox.resolveSandboxWorkingDir(sessionId),
      })),
    },
    // Resolves at once, so old folders never delay the start. Dropping the promise is possible
    // because `cleanUp` catches its own errors; otherwise a failure would become an unhandled
    // rejection.
    async start() {
      void cleanUp(sandbox) // nobody waits for it
    },
    async stop() {
      // Sessions are reset before the wait for the preview server, so a slow or failing stop of
      // that server can't keep them open.
      sandbox.resetAllSessions()
      await previews.stop()
    },
  }
}

async function cleanUp(sandbox: Sandbox): Promise<void> {
  try {
    // The three run side by side. If one fails, the others still go on, but only the first error
    // reaches the log.
    await Promise.all([
      closeOldRooms(sandbox.folders),
      sandbox.cleanupStaleSandboxDirs(),
      cleanupStaleCommandOutputCaptures(sandbox.folders.captures),
    ])
  } catch (error) {
    log.error('Failed to clean up after old commands:', error)
  }
}

/**
 * For channels that make no sense without a session: here the id is required, while
 * `sandbox:reset` and `sandbox:status` do without. The handlers above read this constant when the
 * service is created, so that must not happen before this module has loaded.
 */
const OfSession = z.object({ sessionId: z.string() })

/**
 * The same shape as the failures that the file tools return themselves, so callers see no
 * difference between returned and thrown ones.
 */
const refused = (error: string) => ({ success: false, error }) as const
/**
 * For commands, the message takes the place of `stderr` and the exit code is 1, so it reads like a
 * command that failed.
 */
const failed = (stderr: string) => ({ stdout: '', stderr, exitCode: 1 })

/**
 * `work` is a function and not a promise, so that what it throws before its first wait is caught
 * here too. `toReply` makes the failure fit the channel: when `readFile` throws "Access denied",
 * the caller of `sandbox:read` gets `success: false` with the message as `error`.
 */
async function answer<Reply>(channel: string, work: () => Promise<Reply>, toReply: (message: string) => Reply) {
  try {
    // The `await` is needed: returning the bare promise would leave the `try` before it fails, and
    // the rejection would pass by the `catch`.
    return await work()
  } catch (error) {
    // The log gets the whole error, the reply just its message.
    log.error(`${channel} failed:`, error)
    return toReply(getErrorMessage(error))
  }
}
