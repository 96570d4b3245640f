import { UnstyledButton } from '@mantine/core'
import { IconCircleCheckFilled } from '@tabler/icons-react'
import { useTranslate } from '../../../locales/translate'
import { type LayoutOption, layoutOptions } from './layout-options'

interface MessageLayoutSelectorProps {
  value: LayoutOption['value']
  onValueChange: (value: LayoutOption['value']) => void
  size?: 'sm' | 'md'
  className?: string
}

/** Shows how messages can stand in a chat, and has people choose. */
export function MessageLayoutSelector({
  value,
  onValueChange,
  size = 'md',
  className = '',
}: MessageLayoutSelectorProps) {
  const t = useTranslate()
  return (
    <div className={`flex max-w-108 gap-3 ${className}`.trim()}>
      {layoutOptions.map(({ value: layout, label, Preview }) => {
        const isChosen = layout === value
        return (
          <UnstyledButton
            key={layout}
            aria-pressed={isChosen}
            className="flex min-w-0 flex-1 flex-col gap-2 rounded-md text-center text-sm"
            onClick={() => onValueChange(layout)}
          >
            <span
              className={`flex flex-1 flex-col justify-center rounded-md border ${size === 'sm' ? 'p-2.5' : 'p-4'} ${
                isChosen ? 'border-tint-brand outline outline-tint-brand' : 'border-line-button'
              }`}
            >
              <Preview size={size} />
            </span>
            <span className={`flex items-center justify-center gap-1 ${isChosen ? 'font-medium text-tint-brand' : ''}`}>
              {isChosen && <IconCircleCheckFilled size={16} className="shrink-0" aria-hidden />}
              {t(label)}
            </span>
          </UnstyledButton>
        )
      })}
    </div>
  )
}
