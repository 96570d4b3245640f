import type { Bridge } from '../../../bridge/bridge'
import type {
  CopyArtifactsRequest,
  EditFileRequest,
  ExecCodeRequest,
  ExportFileRequest,
  InitSandboxRequest,
  KillCommandRequest,
  ListFolderRequest,
  NamedFileRequest,
  PersistArtifactRequest,
  ReadBytesRequest,
  ReadPageRequest,
  RunCommandRequest,
  SandboxSessionRequest,
  SearchFilesRequest,
  SeedBlobsRequest,
  WriteFileRequest,
} from '../../../shared/sandbox/requests'

/** The closed rooms in which a model's commands run. */
export function sandboxPlatform(ipc: Bridge) {
  let isAvailable = false
  return {
    async sandboxCheckAvailability() {
      const reply = await ipc.invoke('sandbox:check-availability')
      isAvailable = reply.available
      return reply
    },
    /** By the latest answer; false before there is one. */
    isSandboxAvailable: () => isAvailable,
    sandboxInitTemp: (request: InitSandboxRequest) => ipc.invoke('sandbox:init-temp', request),
    sandboxRunCommand: (request: RunCommandRequest) => ipc.invoke('sandbox:run-command', request),
    sandboxExecCode: (request: ExecCodeRequest) => ipc.invoke('sandbox:exec-code', request),
    sandboxKill: (request?: KillCommandRequest) => ipc.invoke('sandbox:kill', request),
    sandboxReset: (request?: SandboxSessionRequest) => ipc.invoke('sandbox:reset', request),
    sandboxStatus: (request?: SandboxSessionRequest) => ipc.invoke('sandbox:status', request),
    sandboxRead: (request: ReadPageRequest) => ipc.invoke('sandbox:read', request),
    sandboxWrite: (request: WriteFileRequest) => ipc.invoke('sandbox:write', request),
    sandboxEdit: (request: EditFileRequest) => ipc.invoke('sandbox:edit', request),
    sandboxLs: (request: ListFolderRequest) => ipc.invoke('sandbox:ls', request),
    sandboxSearch: ({ path, ...request }: SearchFilesRequest & { path?: string }) =>
      ipc.invoke('sandbox:search', { ...request, dirPath: path ?? request.dirPath }),
    sandboxReadFileBytes: (request: ReadBytesRequest) => ipc.invoke('sandbox:read-file-bytes', request),
    sandboxFindNamedFile: (request: NamedFileRequest) => ipc.invoke('sandbox:find-named-file', request),
    sandboxOpenNamedFile: (request: NamedFileRequest) => ipc.invoke('sandbox:open-named-file', request),
    sandboxReadNamedFile: (request: NamedFileRequest) => ipc.invoke('sandbox:read-named-file', request),
    sandboxSeedBlobs: (request: SeedBlobsRequest) => ipc.invoke('sandbox:seed-blobs', request),
    sandboxExportFile: (request: ExportFileRequest) => ipc.invoke('sandbox:export-file', request),
    sandboxPersistArtifact: (request: PersistArtifactRequest) => ipc.invoke('sandbox:persist-artifact', request),
    sandboxHasArtifacts: (sessionId: string) => ipc.invoke('sandbox:has-artifacts', { sessionId }),
    sandboxCopyArtifacts: (request: CopyArtifactsRequest) => ipc.invoke('sandbox:copy-artifacts', request),
    sandboxRemoveArtifacts: (sessionId: string) => ipc.invoke('sandbox:remove-artifacts', { sessionId }),
    sandboxCreateHtmlPreview: (filePath: string) => ipc.invoke('sandbox:create-html-preview', { filePath }),
    sandboxResolveWorkingDir: (sessionId: string) => ipc.invoke('sandbox:resolve-working-dir', { sessionId }),
  }
}
