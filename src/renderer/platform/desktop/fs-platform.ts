import type { Bridge } from '../../../bridge/bridge'
import type {
  EditRequest,
  FindTargetRequest,
  ListRequest,
  ReadImageRequest,
  ReadRequest,
  SearchRequest,
  WriteRequest,
} from '../../../shared/files/tool-requests'

/** The files of this machine. */
export const fsPlatform = (ipc: Bridge) => ({
  readWorkspaceInstructions: (directories: readonly string[]) =>
    ipc.invoke('workspace:read-instructions', [...directories]),
  fsRead: (request: ReadRequest) => ipc.invoke('fs:read', request),
  fsReadImage: (request: ReadImageRequest) => ipc.invoke('fs:read-image', request),
  fsList: (request: ListRequest) => ipc.invoke('fs:list', request),
  fsSearch: (request: SearchRequest) => ipc.invoke('fs:search', request),
  fsFindTarget: (request: FindTargetRequest) => ipc.invoke('fs:find-target', request),
  fsWrite: (request: WriteRequest) => ipc.invoke('fs:write', request),
  fsEdit: (request: EditRequest) => ipc.invoke('fs:edit', request),
})
