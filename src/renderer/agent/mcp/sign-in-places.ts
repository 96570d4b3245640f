import type { MCPOAuthState } from '../../../shared/settings/settings'
import { rendererApplication } from '../../platform/application'

/** Where the sign-in to one server is kept. */
export interface SignInPlace {
  read(): MCPOAuthState | undefined
  /** Resolves when it is on disk: most services take a refresh token only once. */
  write(state: MCPOAuthState): Promise<void>
}

/** With a server of the settings. One that was deleted while people signed in keeps nothing. */
export class StoredSignIn implements SignInPlace {
  constructor(private readonly serverId: string) {}

  read(): MCPOAuthState | undefined {
    return rendererApplication.settings.getSettings().mcp.oauth?.[this.serverId]
  }

  async write(state: MCPOAuthState): Promise<void> {
    const { settings } = rendererApplication
    settings.updateSettings(({ mcp }) =>
      mcp.servers.some(({ id }) => id === this.serverId)
        ? { mcp: { ...mcp, oauth: { ...mcp.oauth, [this.serverId]: state } } }
        : {},
    )
    await settings.flushPersistence()
  }
}

/** For a server that people only try out: nothing of it is stored before they save the server. */
export class TriedSignIn implements SignInPlace {
  private state: MCPOAuthState | undefined

  /** What is signed in to at one origin is never shown to another one. */
  constructor(readonly origin: string) {}

  read(): MCPOAuthState | undefined {
    return this.state
  }

  async write(state: MCPOAuthState): Promise<void> {
    this.state = state
  }
}
