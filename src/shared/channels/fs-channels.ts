import type {
  EditRequest,
  FindTargetRequest,
  FsReply,
  ListRequest,
  ReadImageRequest,
  ReadLines,
  ReadRequest,
  SearchRequest,
  WriteRequest,
} from '../files/tool-requests'
import type { WorkspaceInstructions } from '../files/workspace-instructions'
import { channel } from './channel'

/** The files of this machine, for the tools of a model. */
export const fsChannels = {
  'fs:read': channel<(request: ReadRequest) => FsReply<ReadLines>>(),
  'fs:read-image': channel<(request: ReadImageRequest) => FsReply<{ bytes: Uint8Array }>>(),
  /** One line for each entry: its kind, its size and its name, with tabs between them. */
  'fs:list': channel<(request: ListRequest) => FsReply<{ content: string }>>(),
  /** One line for each match: path below the folder, line number, text. */
  'fs:search': channel<(request: SearchRequest) => FsReply<{ content: string }>>(),
  /** What a change of this file would really change; null when that is what the path says. */
  'fs:find-target': channel<(request: FindTargetRequest) => FsReply<{ elsewhere: string | null }>>(),
  'fs:write': channel<(request: WriteRequest) => FsReply>(),
  'fs:edit': channel<(request: EditRequest) => FsReply>(),
  /** Takes the folders that people work in. */
  'workspace:read-instructions': channel<(directories: string[]) => WorkspaceInstructions>(),
}
