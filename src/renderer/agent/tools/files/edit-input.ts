export interface FileEdit {
  old_text: string
  new_text: string
}

/** Several edits, or one in the form that models learned first. */
export interface EditFileInput extends Partial<FileEdit> {
  file_path: string
  edits?: FileEdit[]
}

export function validateEditInput({ edits, old_text, new_text }: EditFileInput): FileEdit[] | { error: string } {
  if (edits?.length) return edits
  if (old_text !== undefined && new_text !== undefined) return [{ old_text, new_text }]
  return { error: 'Provide edits[] or both old_text and new_text.' }
}
