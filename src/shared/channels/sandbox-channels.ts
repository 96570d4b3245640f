import type { FsReply, ReadLines } from '../files/tool-requests'
import type {
  CopyArtifactsRequest,
  EditFileRequest,
  ExecCodeRequest,
  ExecCodeResult,
  ExportFileRequest,
  InitSandboxReply,
  InitSandboxRequest,
  KillCommandRequest,
  ListFolderRequest,
  NamedFileRequest,
  PersistArtifactRequest,
  ReadBytesRequest,
  ReadPageRequest,
  RunCommandRequest,
  RunCommandResult,
  SandboxAvailability,
  SandboxFailure,
  SandboxFileFailure,
  SandboxSessionRequest,
  SandboxStatus,
  SearchFilesRequest,
  SeedBlobsReply,
  SeedBlobsRequest,
  WriteFileRequest,
} from '../sandbox/requests'
import { channel } from './channel'

/** The closed rooms in which commands and scripts of a model run. */
export const sandboxChannels = {
  'sandbox:check-availability': channel<() => SandboxAvailability>(),
  'sandbox:init-temp': channel<(request: InitSandboxRequest) => InitSandboxReply>(),
  'sandbox:run-command': channel<(request: RunCommandRequest) => RunCommandResult>(),
  'sandbox:exec-code': channel<(request: ExecCodeRequest) => ExecCodeResult>(),
  'sandbox:kill': channel<(request: KillCommandRequest) => { killed: boolean }>(),
  'sandbox:reset': channel<(request: SandboxSessionRequest) => { success: true } | SandboxFailure>(),
  'sandbox:status': channel<(request: SandboxSessionRequest) => SandboxStatus>(),
  'sandbox:read': channel<(request: ReadPageRequest) => FileReply<ReadLines>>(),
  'sandbox:write': channel<(request: WriteFileRequest) => FileReply>(),
  'sandbox:edit': channel<(request: EditFileRequest) => FileReply>(),
  /** One line for each entry: its kind, its size and its name, with tabs between them. */
  'sandbox:ls': channel<(request: ListFolderRequest) => FileReply<{ content: string }>>(),
  'sandbox:search': channel<(request: SearchFilesRequest) => FileReply<{ content: string }>>(),
  'sandbox:read-file-bytes': channel<(request: ReadBytesRequest) => FsReply<{ bytes: Uint8Array }>>(),
  /** Files that an answer names, for the people who read it. */
  'sandbox:find-named-file': channel<(request: NamedFileRequest) => { place: string | null }>(),
  'sandbox:open-named-file': channel<(request: NamedFileRequest) => FsReply>(),
  'sandbox:read-named-file': channel<(request: NamedFileRequest) => FsReply<{ bytes: Uint8Array }>>(),
  'sandbox:seed-blobs': channel<(request: SeedBlobsRequest) => SeedBlobsReply>(),
  'sandbox:export-file': channel<(request: ExportFileRequest) => FsReply<{ localPath: string }>>(),
  'sandbox:persist-artifact': channel<(request: PersistArtifactRequest) => FsReply<{ artifactPath: string }>>(),
  'sandbox:has-artifacts': channel<(request: { sessionId: string }) => { has: boolean }>(),
  'sandbox:copy-artifacts': channel<(request: CopyArtifactsRequest) => FsReply<{ hasWorkingFiles: boolean }>>(),
  'sandbox:remove-artifacts': channel<(request: { sessionId: string }) => FsReply>(),
  'sandbox:create-html-preview': channel<(request: { filePath: string }) => FsReply<{ url: string }>>(),
  'sandbox:resolve-working-dir': channel<(request: { sessionId: string }) => { workingDirectory: string | null }>(),
}

type FileReply<Fields = unknown> = ({ success: true } & Fields) | SandboxFileFailure
