/*
 * Turns folders offered to a chat into working directories of its agent once people have agreed in
 * a dialog. Without an agent it only shows a toast that names the other ways, and changes nothing.
 */
import { translate } from '../../../../locales/translate'
import { platform } from '../../../../platform/desktop/platform'
import { toastActions } from '../../../../platform/ui-state/toasts'
import { openDialog } from '../../../render/components/dialogs/dialogs'
import { addWorkingDirectories } from './permissions'

/** A folder can't be attached, but an agent can work in it. */
export async function offerFolders(sessionId: string, folders: readonly File[], hasAgent: boolean): Promise<void> {
  if (!hasAgent) {
    toastActions.add(
      translate("Folders can't be attached. Add their files, or switch to Work Mode and drop the folder again."),
    )
    return
  }
  // The dialog lists these paths, so all have to be known before it opens. If one lookup rejects,
  // no dialog appears and nothing is added.
  const paths = await Promise.all(folders.map(folder => platform.getLocalFilePath(folder)))
  const isWanted = await openDialog('confirm', {
    title: translate('Work in this folder?'),
    message: `${paths.join('\n')}\n\n${translate('The agent can then read and change everything in it without asking.')}`,
    confirmText: translate('Add Folder'),
  })
  if (isWanted) await addWorkingDirectories(sessionId, paths)
}
