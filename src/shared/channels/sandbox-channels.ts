import type {
  ExecCodeRequest,
  ExecCodeResult,
  InitSandboxReply,
  InitSandboxRequest,
  KillCommandRequest,
  RunCommandRequest,
  RunCommandResult,
  SandboxAvailability,
  SandboxFailure,
  SandboxSessionRequest,
  SandboxStatus,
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
  'sandbox:resolve-working-dir': channel<(request: { sessionId: string }) => { workingDirectory: string | null }>(),
}
