import { Switch } from '@mantine/core'
import type { ReactNode } from 'react'
import { useToggleMCPServer } from '../../../agent/mcp/server-hooks'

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
  children: ReactNode
}

/** A server with its switch. That shows what people want, not whether the server runs. */
export function ServerCard({ id, name, isOn, children }: ServerCardProps) {
  const toggle = useToggleMCPServer()
  return (
    <li className="flex min-h-24 flex-col gap-2 rounded-lg border border-line p-3">
      <div className="flex items-start justify-between gap-2">
        <span dir="auto" className="line-clamp-2 min-w-0 font-medium wrap-anywhere">
          {name}
        </span>
        <Switch aria-label={name} checked={isOn} onChange={event => toggle(id, event.currentTarget.checked)} />
      </div>
      {children}
    </li>
  )
}
