import type { ReactNode } from 'react'
import type { LongFile } from '../../../../shared/long-files/requests'
import { Mark } from '../mark'
import { toneOf } from './status-tones'

const columns: readonly [title: string, draw: (file: LongFile) => ReactNode][] = [
  ['ID', ({ id }) => id],
  ['File', ({ filename }) => <span dir="auto">{filename}</span>],
  ['Status', ({ status }) => <Mark tone={toneOf(status)}>{status}</Mark>],
  ['Chunks', ({ chunkCount }) => chunkCount ?? 0],
  ['Parser', ({ parserType }) => parserType ?? '-'],
  ['Error', ({ error }) => (error ? <span className="line-clamp-3 max-w-[260px] text-xs">{error}</span> : '-')],
  ['Created', ({ createdAt }) => formatTime(createdAt)],
  ['Started', ({ processingStartedAt }) => formatTime(processingStartedAt)],
  ['Completed', ({ completedAt }) => formatTime(completedAt)],
]

/** Where the page is narrow, each file is a card with a line for each column. */
export const RecentAttachments = ({ attachments }: { attachments: readonly LongFile[] }) => (
  <div className="@container">
    <table className="w-full border border-line text-start @max-4xl:block">
      <thead className="@max-4xl:hidden">
        <tr>
          {columns.map(([title]) => (
            <th key={title} scope="col" className="border border-line px-2 py-1.5 text-start font-semibold">
              {title}
            </th>
          ))}
        </tr>
      </thead>
      <tbody className="@max-4xl:block">
        {attachments.map(file => (
          <tr
            key={file.id}
            className="even:bg-background-secondary hover:bg-background-hover @max-4xl:block @max-4xl:py-2"
          >
            {columns.map(([title, draw]) => (
              <td
                key={title}
                data-title={title}
                className="border border-line px-2 py-1.5 @max-4xl:flex @max-4xl:gap-2 @max-4xl:border-0 @max-4xl:py-0.5 @max-4xl:before:w-20 @max-4xl:before:shrink-0 @max-4xl:before:font-semibold @max-4xl:before:content-[attr(data-title)]"
              >
                {draw(file)}
              </td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  </div>
)

const formatTime = (time?: number) => (time ? new Date(time).toLocaleString() : '-')
