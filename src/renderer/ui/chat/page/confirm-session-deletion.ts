/*
 * Decides whether a chat may be deleted, and puts a question only when the platform reports files
 * for it.
 */
import { translate } from '../../../locales/translate'
import { platform } from '../../../platform/desktop/platform'
import { openDialog } from '../../render/components/dialogs/dialogs'

/** Asks before the files go that an agent has handed over in the chat. */
export async function confirmSessionDeletion(sessionId: string): Promise<boolean> {
  // A lookup that fails counts as no files, so it doesn't hold up the deletion.
  const { has } = await platform.sandboxHasArtifacts(sessionId).catch(() => ({ has: false }))
  if (!has) return true
  const answer = await openDialog('confirm', {
    title: translate('Delete this chat?'),
    message: translate(
      'This chat has downloadable files generated in the sandbox. Deleting it will permanently remove those files.',
    ),
    confirmText: translate('Delete'),
    danger: true,
  })
  // Anything but an explicit true, such as undefined, means no.
  return answer === true
}
