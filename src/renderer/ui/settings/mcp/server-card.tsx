import { Switch } from '@mantine/core'
import type { ReactNode } from 'react'
import { useMCPServerStatus, useToggleMCPServer } from '../../../agent/mcp/server-hooks'
import { useTranslate } from '../../../locales/translate'
import { McpServerStatusDot } from '../../chat/input/work-mode/mcp-servers'
import { isProgramMissing } from './testing-result'

export function ServerGrid({ children }: { children: ReactNode }) {
  return (
    <div className="@container">
      <ul className="grid gap-3 @min-[450px]:grid-cols-2 @min-[800px]:grid-cols-3 @min-[1200px]:grid-cols-4">
        {children}
      </ul>
    </div>
  )
}

interface ServerCardProps {
  id: string
  name: string
  isOn: boolean
  /** What has to be installed for it. */
  program?: string
  /** People have been led here, to read what it starts. */
  isWanted?: boolean
  children: ReactNode
}

/** A server with its switch, which shows what people want. The dot and the text tell what has become of it. */
export function ServerCard({ id, name, isOn, program, isWanted = false, children }: ServerCardProps) {
  const t = useTranslate()
  const toggle = useToggleMCPServer()
  const status = useMCPServerStatus(id)
  const error = isOn ? status?.error : undefined
  return (
    <li
      ref={isWanted ? bringIntoView : undefined}
      className={`flex min-h-24 flex-col gap-2 rounded-lg border p-3 ${isWanted ? 'border-tint-brand' : 'border-line'}`}
    >
      <div className="flex items-start justify-between gap-2">
        <div className="flex min-w-0 items-baseline gap-2">
          {isOn && <McpServerStatusDot status={status} />}
          <span dir="auto" className="line-clamp-2 min-w-0 font-medium wrap-anywhere">
            {name}
          </span>
        </div>
        <Switch aria-label={name} checked={isOn} onChange={event => toggle(id, event.currentTarget.checked)} />
      </div>
      {error && (
        <p dir="auto" className="line-clamp-3 text-xs wrap-anywhere text-tint-error rtl:text-right">
          {program && isProgramMissing(error)
            ? `${t('Make sure you have the following command installed:')} ${program}`
            : error}
        </p>
      )}
      {children}
    </li>
  )
}

/** A page that opens first goes to its top. */
const bringIntoView = (card: HTMLElement | null) =>
  void requestAnimationFrame(() => card?.scrollIntoView({ block: 'center' }))
