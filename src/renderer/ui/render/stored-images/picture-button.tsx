import { FileButton, type FileButtonProps } from '@mantine/core'
import { useRef } from 'react'
import { PICKED_IMAGE_TYPES } from './save-picked-image'
import type { usePickedPicture } from './use-picked-picture'

interface PictureButtonProps extends Pick<FileButtonProps, 'children'> {
  picked: ReturnType<typeof usePickedPicture>
}

/** Has people pick a picture with the button that it is given. */
export function PictureButton({ picked, children }: PictureButtonProps) {
  const forgetFile = useRef<() => void>(null)
  const choose = (file: File | null) => {
    forgetFile.current?.() // The same one may be picked again.
    if (file) void picked.pick(file)
  }
  return (
    <FileButton accept={PICKED_IMAGE_TYPES} resetRef={forgetFile} onChange={choose}>
      {children}
    </FileButton>
  )
}
