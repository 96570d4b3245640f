/*
 * Supplies drag handlers for an element and a flag that tells whether files hover over it. Dropped
 * files are sorted into welcome and refused ones before the callback runs.
 */
import { type DragEvent, useState } from 'react'
import { mayBeDropped } from '../../../../shared/files/file-kinds'
import { type FileIntake, refuseFiles } from './add-draft-files'

const holdsFiles = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes('Files')

/** Makes an element take files that are dropped on it. Text that is dragged goes where the browser puts it. */
export function useFileDrop(onFiles: (files: File[]) => void, { agentMode }: FileIntake = {}) {
  const [isOver, setOver] = useState(false)
  const handlers = {
    onDragOver(event: DragEvent) {
      if (!holdsFiles(event)) return
      // A browser fires no drop event on an element whose dragover was not cancelled.
      event.preventDefault()
      setOver(true)
    },
    onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
      // Moving onto a child fires dragleave too. Outside the window relatedTarget is null, which
      // counts as having left.
      if (!currentTarget.contains(relatedTarget as Node | null)) setOver(false)
    },
    onDrop(event: DragEvent) {
      setOver(false)
      if (!holdsFiles(event)) return
      event.preventDefault()
      const files = [...event.dataTransfer.files]
      const welcome = agentMode ? files : files.filter(mayBeDropped)
      if (welcome.length < files.length) refuseFiles(files.filter(file => !welcome.includes(file)))
      onFiles(welcome)
    },
  }
  return { isOver, handlers }
}
