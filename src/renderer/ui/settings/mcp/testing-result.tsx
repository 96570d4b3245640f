import { ActionIcon, Badge, Kbd } from '@mantine/core'
import { IconRefresh } from '@tabler/icons-react'
import { useEffect, useRef } from 'react'
import { useTranslate } from '../../../locales/translate'
import { AppTooltip } from '../../render/components/app-tooltip'
import type { TestResult } from './use-connection'

interface TestingResultProps {
  result: TestResult
  onRefresh?: () => void
  isRefreshing: boolean
}

/** What a server offers, or why it can't be reached. */
export function TestingResult(props: TestingResultProps) {
  const { result } = props
  const place = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // In a low window it would come below what people see.
    if (result.isAnswer) place.current?.scrollIntoView({ block: 'nearest' })
  }, [result])
  return (
    <div ref={place} className="scroll-m-4">
      {result.error === undefined ? <Tools {...props} /> : <Failure {...result} error={result.error} />}
    </div>
  )
}

function Tools({ result, onRefresh, isRefreshing }: TestingResultProps) {
  const t = useTranslate()
  return (
    <section className="flex flex-col gap-2">
      <div className="flex items-center justify-between gap-2">
        <h3 className="font-semibold">{t('Tools')}</h3>
        {onRefresh && (
          <AppTooltip label={t('Refresh')}>
            <ActionIcon aria-label={t('Refresh')} loading={isRefreshing} onClick={onRefresh}>
              <IconRefresh size={18} />
            </ActionIcon>
          </AppTooltip>
        )}
      </div>
      <ul className="flex flex-wrap gap-1.5">
        {result.toolNames.map(name => (
          <li key={name} className="max-w-full">
            <Badge tt="lowercase" color="parlane-secondary">
              {name}
            </Badge>
          </li>
        ))}
      </ul>
    </section>
  )
}

export const isProgramMissing = (error: string) => /\bspawn .*ENOENT/.test(error)

function Failure({ server, error }: TestResult & { error: string }) {
  const t = useTranslate()
  const { transport } = server
  return (
    <div className="flex flex-col gap-2">
      <pre
        dir="auto"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: long texts are scrolled with the keyboard, too
        tabIndex={0}
        className="max-h-60 overflow-y-auto rounded-md whitespace-pre-wrap wrap-anywhere bg-wash-error px-3 py-2 text-sm text-tint-error"
      >
        {error}
      </pre>
      {transport.type === 'stdio' && isProgramMissing(error) && (
        <p>
          {t('Make sure you have the following command installed:')} <Kbd dir="ltr">{transport.command}</Kbd>
        </p>
      )}
    </div>
  )
}
