/*
 * Looks up the session by its id and opens the settings dialog for it; when none is found, nothing
 * opens.
 */
import { rendererApplication } from '../../../../platform/application'
import { openDialog } from '../../../render/components/dialogs/dialogs'

export async function openChatSettings(sessionId: string): Promise<void> {
  const session = await rendererApplication.sessionQueryBridge.getSession(sessionId)
  if (session) await openDialog('session-settings', { session })
}
