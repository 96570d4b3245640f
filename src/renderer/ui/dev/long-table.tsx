import type { ComponentProps, ReactNode } from 'react'
import { TableVirtuoso } from 'react-virtuoso'

interface Column<Row> {
  title: string
  /** Of the column, such as its width. */
  className?: string
  draw: (row: Row, index: number) => ReactNode
}

interface LongTableProps<Row> {
  label: string
  columns: readonly Column<Row>[]
  rows: readonly Row[]
  keyOf: (row: Row) => string
  height: number
  /** In the place of rows. */
  empty: string
}

/** A table that scrolls below its headings, and draws no more rows than people see. */
export function LongTable<Row>({ label, columns, rows, keyOf, height, empty }: LongTableProps<Row>) {
  return (
    <TableVirtuoso
      style={{ height }}
      data={rows}
      context={{ label, empty, width: columns.length }}
      components={{ Table, TableRow, EmptyPlaceholder }}
      computeItemKey={(_, row) => keyOf(row)}
      fixedHeaderContent={() => (
        <tr className="bg-background-primary">
          {columns.map(({ title, className }) => (
            <th key={title} scope="col" className={`px-2 py-1.5 text-start font-semibold ${className ?? ''}`}>
              {title}
            </th>
          ))}
        </tr>
      )}
      itemContent={(index, row) =>
        columns.map(({ title, className, draw }) => (
          <td key={title} className={`px-2 py-1.5 align-middle ${className ?? ''}`}>
            {draw(row, index)}
          </td>
        ))
      }
    />
  )
}

interface Context {
  label: string
  empty: string
  /** In columns. */
  width: number
}

const Table = ({ context, ...props }: ComponentProps<'table'> & { context: Context }) => (
  <table {...props} aria-label={context.label} className="w-full table-fixed text-start" />
)

const TableRow = ({ context: _, item: __, ...props }: ComponentProps<'tr'> & { context: Context; item: unknown }) => (
  <tr {...props} className="border-t border-line hover:bg-background-hover" />
)

const EmptyPlaceholder = ({ context }: { context: Context }) => (
  <tbody>
    <tr>
      <td colSpan={context.width} className="p-6 text-center text-tint-tertiary">
        {context.empty}
      </td>
    </tr>
  </tbody>
)

export const Code = (props: ComponentProps<'code'>) => (
  <code {...props} className={`rounded-sm bg-background-hover px-1 font-mono text-xs ${props.className ?? ''}`} />
)
