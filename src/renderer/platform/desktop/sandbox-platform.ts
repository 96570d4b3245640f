import type { Bridge } from '../../../bridge/bridge'
import type {
  ExecCodeRequest,
  InitSandboxRequest,
  KillCommandRequest,
  RunCommandRequest,
  SandboxSessionRequest,
} from '../../../shared/sandbox/requests'

/** The closed rooms in which a model's commands run. */
export function sandboxPlatform(ipc: Bridge) {
  return {
    sandboxCheckAvailability: () => ipc.invoke('sandbox:check-availability'),
    sandboxInitTemp: (request: InitSandboxRequest) => ipc.invoke('sandbox:init-temp', request),
    sandboxRunCommand: (request: RunCommandRequest) => ipc.invoke('sandbox:run-command', request),
    sandboxExecCode: (request: ExecCodeRequest) => ipc.invoke('sandbox:exec-code', request),
    sandboxKill: (request?: KillCommandRequest) => ipc.invoke('sandbox:kill', request),
    sandboxReset: (request?: SandboxSessionRequest) => ipc.invoke('sandbox:reset', request),
    sandboxStatus: (request?: SandboxSessionRequest) => ipc.invoke('sandbox:status', request),
    sandboxResolveWorkingDir: (sessionId: string) => ipc.invoke('sandbox:resolve-working-dir', { sessionId }),
  }
}
