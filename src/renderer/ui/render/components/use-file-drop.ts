import { type DragEvent, useState } from 'react'

const holdsFiles = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes('Files')

/**
 * Makes an element take files that are dropped on it. Text that is dragged goes where the browser puts it. The browser hands
 * over a folder as if it were a file; `folders` tells which are some.
 */
export function useFileDrop(onFiles: (files: File[], folders: File[]) => void) {
  const [isOver, setOver] = useState(false)
  const handlers = {
    onDragOver(event: DragEvent) {
      if (!holdsFiles(event)) return
      event.preventDefault()
      setOver(true)
    },
    onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
      if (!currentTarget.contains(relatedTarget as Node | null)) setOver(false)
    },
    onDrop(event: DragEvent) {
      setOver(false)
      if (!holdsFiles(event)) return
      event.preventDefault()
      const files = [...event.dataTransfer.files]
      const items = [...event.dataTransfer.items].filter(({ kind }) => kind === 'file')
      const areFolders = items.map(item => item.webkitGetAsEntry()?.isDirectory)
      onFiles(
        files,
        files.filter((_, index) => areFolders[index]),
      )
    },
  }
  return { isOver, handlers }
}
