/*
 * Sorts what is dropped on a message into folders, files it takes and files it refuses, and hands
 * each group on.
 */
import { mayBeDropped } from '../../../../../shared/files/file-kinds'
import { useFileDrop } from '../../../render/components/use-file-drop'
import { type FileIntake, refuseFiles } from './add-draft-files'

interface AttachmentDrop extends FileIntake {
  onFiles: (files: File[]) => void
  onFolders: (folders: File[]) => void
}

/** The same for a message: it says which files it can't take. */
export function useAttachmentDrop({ agentMode, onFiles, onFolders }: AttachmentDrop) {
  return useFileDrop((dropped, folders) => {
    if (folders.length > 0) onFolders(folders)
    // Folders are also among the dropped items, so they are taken out by identity.
    const files = dropped.filter(file => !folders.includes(file))
    const welcome = agentMode ? files : files.filter(mayBeDropped)
    if (welcome.length < files.length) refuseFiles(files.filter(file => !welcome.includes(file)))
    // Also runs with an empty list, as when only a folder was dropped.
    onFiles(welcome)
  })
}
