import { toolInput } from '../tool-input'

export interface FileEdit {
  old_text: string
  new_text: string
}

/** Several edits, or one in the form that models learned first. */
export interface EditFileInput extends Partial<FileEdit> {
  file_path: string
  edits?: FileEdit[]
}

export const editFileInputSchema = toolInput<EditFileInput>(
  {
    file_path: { type: 'string', description: 'File path to edit' },
    old_text: { type: 'string', description: 'Legacy single edit: exact text to replace; must be unique' },
    new_text: { type: 'string', description: 'Legacy single edit: replacement text' },
    edits: {
      type: 'array',
      description: 'Multiple exact search-and-replace edits to apply atomically in order',
      minItems: 1,
      items: {
        type: 'object',
        properties: {
          old_text: {
            type: 'string',
            description: 'Exact text to replace; must be unique within the current file content',
          },
          new_text: { type: 'string', description: 'Replacement text' },
        },
        required: ['old_text', 'new_text'],
        additionalProperties: false,
      },
    },
  },
  ['file_path'],
  'Provide either edits for one or more replacements, or legacy old_text and new_text for a single replacement.',
)

export function validateEditInput({ edits, old_text, new_text }: EditFileInput): FileEdit[] | { error: string } {
  if (edits?.length) return edits
  if (old_text !== undefined && new_text !== undefined) return [{ old_text, new_text }]
  return { error: 'Provide edits[] or both old_text and new_text.' }
}
