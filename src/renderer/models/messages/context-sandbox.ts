import type { ModelObject } from '../../../shared/models/providers/model-object'
import type { SessionSettings } from '../../../shared/settings/session-settings'

/** What this needs of a sandbox; the providers themselves stand higher up. */
interface Sandbox {
  setExtraWritableDirs: (directories: string[]) => void
  checkAvailability: () => Promise<{ available: boolean }>
}

interface ContextSandboxRequest<Provider extends Sandbox> {
  enabled: boolean
  model: Pick<ModelObject, 'isSupportToolUse'>
  settings: Pick<SessionSettings, 'workingDirectories'>
  createProvider: () => Provider | undefined | Promise<Provider | undefined>
}

/** The sandbox that a conversation gets, and whether the model can run code in it. */
export async function resolveContextSandbox<Provider extends Sandbox>({
  enabled,
  model,
  settings,
  createProvider,
}: ContextSandboxRequest<Provider>): Promise<{ sandboxProvider?: Provider; canExecuteCode: boolean }> {
  const sandboxProvider = enabled ? await createProvider() : undefined
  const directories = settings.workingDirectories?.filter(directory => directory.trim())
  if (directories?.length) sandboxProvider?.setExtraWritableDirs(directories)
  const canExecuteCode =
    !!sandboxProvider && model.isSupportToolUse('agent') && (await sandboxProvider.checkAvailability()).available
  return { sandboxProvider, canExecuteCode }
}
