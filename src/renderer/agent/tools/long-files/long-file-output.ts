// What a model reads of the long files that it searches.
import { numberField, stringField } from '../../../../shared/records'
import { formatArrayOutput, joinLines, labelled } from '../output/model-output'

type Item = Record<string, unknown>

/**
 * An empty name or status counts as missing and falls through to the next choice. The chunk count
 * uses ?? instead, so that 0 is still shown.
 */
export const formatAttachments = (output: unknown) =>
  formatArrayOutput(output, (file, index) =>
    joinLines([
      `Attachment ${index + 1}`,
      `Name: ${stringField(file, 'filename') || `Attachment ${index + 1}`}`,
      labelled('ID', numberField(file, 'id')),
      labelled('Status', stringField(file, 'status') || stringField(file, 'indexStatus')),
      labelled('Chunks', numberField(file, 'chunkCount') ?? numberField(file, 'totalChunks')),
    ]),
  )

/**
 * The parent id is what read_session_attachment_parents takes next. A score of 0.87654 reads as
 * 0.877.
 */
export const formatSearchResults = (output: unknown) =>
  formatArrayOutput(output, (hit, index) =>
    joinLines([
      `Result ${index + 1}`,
      ...nameSource(hit),
      labelled('Parent ID', numberField(hit, 'parentId')),
      labelled('Score', numberField(hit, 'score')?.toFixed(3)),
      ...quoteText(hit),
    ]),
  )

export const formatParents = (output: unknown) =>
  formatArrayOutput(output, (parent, index) => {
    // The range needs both ends: a block with only a start of 3 gets no "Pages" line.
    const [start, end] = [numberField(parent, 'pageStart'), numberField(parent, 'pageEnd')]
    return joinLines([
      `Parent block ${index + 1}`,
      ...nameSource(parent),
      start !== undefined && end !== undefined ? `Pages: ${start}-${end}` : undefined,
      ...quoteText(parent),
    ])
  })

/**
 * Returns lines to be spread into joinLines, which drops the section when there is none.
 */
const nameSource = (item: Item) => [
  `Attachment: ${stringField(item, 'filename') || 'Unknown attachment'}`,
  labelled('Section', stringField(item, 'sectionPath')),
]

const quoteText = (item: Item) => ['Text:', stringField(item, 'text') ?? '']
