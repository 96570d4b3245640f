import { mayBeDropped } from '../../../../shared/files/file-kinds'
import { useFileDrop } from '../../render/components/use-file-drop'
import { type FileIntake, refuseFiles } from './add-draft-files'

/** The same for a message: it says which files it can't take. */
export function useAttachmentDrop(onFiles: (files: File[]) => void, { agentMode }: FileIntake = {}) {
  return useFileDrop(files => {
    const welcome = agentMode ? files : files.filter(mayBeDropped)
    if (welcome.length < files.length) refuseFiles(files.filter(file => !welcome.includes(file)))
    onFiles(welcome)
  })
}
