import { type FloatingPosition, Tooltip, type TooltipProps, useProps } from '@mantine/core'
import { useMergedRef } from '@mantine/hooks'
import {
  type CSSProperties,
  cloneElement,
  type HTMLAttributes,
  type ReactElement,
  type ReactNode,
  type Ref,
  useEffect,
  useId,
  useRef,
  useState,
} from 'react'

type Side = 'top' | 'right' | 'bottom' | 'left'

export interface AppTooltipProps {
  /** The element that the tooltip belongs to. */
  children: ReactElement<TargetProps>
  label: ReactNode
  className?: string
  color?: 'parlane-error' | 'dark'
  disabled?: boolean
  maw?: CSSProperties['maxWidth']
  w?: CSSProperties['width']
  multiline?: boolean
  /** Distance from the element in pixels. */
  offset?: number
  onOpenChange?: (opened: boolean) => void
  /** A tap opens the tooltip, the next one closes it. */
  openOnTouch?: boolean
  /** In milliseconds, under a resting pointer. */
  openDelay?: number
  /** When given, the tooltip is open exactly while this is true. */
  opened?: boolean
  position?: Side | `${Side}-${'start' | 'center' | 'end'}`
  styles?: { tooltip?: CSSProperties; arrow?: CSSProperties }
  withArrow?: boolean
  zIndex?: number
}

type TargetProps = HTMLAttributes<HTMLElement> & { disabled?: boolean; ref?: Ref<HTMLElement> }

const presets: Record<NonNullable<AppTooltipProps['color']>, CSSProperties> = {
  'parlane-error': {
    background: 'var(--parlane-fill-error)',
    color: 'var(--parlane-on-error)',
    borderColor: 'transparent',
  },
  dark: { background: '#000000', color: '#ffffff', borderColor: 'transparent' },
}

/**
 * Explains an element under the pointer, with the keyboard's focus and, where asked for, after a tap.
 * Nothing but the element itself is drawn while it is closed, so long lists can have one on every button.
 */
export function AppTooltip(props: AppTooltipProps) {
  const { children: child, disabled = false } = props
  if (disabled) return child
  // A disabled control tells nobody about the pointer, so a box around it does. That makes it another element, and the
  // one that is gone never hears that the pointer left: hence the key.
  if (child.props.disabled)
    return (
      <Explained key="disabled" {...props}>
        <span className="inline-flex">{child}</span>
      </Explained>
    )
  return <Explained {...props} />
}

function Explained({
  children: child,
  label,
  className,
  color,
  maw,
  w,
  multiline = false,
  offset = 4,
  position = 'top',
  styles,
  withArrow = false,
  zIndex,
  ...behaviour
}: AppTooltipProps) {
  const { opened, handlers } = useOpenState(child.props, behaviour)
  const target = useRef<HTMLElement>(null)
  const ref = useMergedRef(target, child.props.ref)
  const labelId = useId()

  // Stays a moment longer than it is open, to fade out.
  const [shown, setShown] = useState(opened)
  if (opened && !shown) setShown(true)

  const preset = color ? presets[color] : undefined
  const describedBy = [child.props['aria-describedby'], opened && labelId].filter(Boolean).join(' ') || undefined
  const [side, alignment = 'center'] = position.split('-') as [Side, string?]
  return (
    <>
      {cloneElement(child, { ...handlers, ref, 'aria-describedby': describedBy })}
      {shown && (
        <Tooltip
          target={target}
          opened={opened}
          label={<span id={labelId}>{label}</span>}
          position={(alignment === 'center' ? side : `${side}-${alignment}`) as FloatingPosition}
          offset={offset}
          withArrow={withArrow}
          multiline={multiline}
          transitionProps={{ transition: 'pop', duration: 100, onExited: () => setShown(false) }}
          classNames={{ tooltip: className }}
          data-side={side}
          styles={{
            tooltip: { ...preset, ...styles?.tooltip, width: w, maxWidth: maw },
            arrow: { ...(preset && { background: preset.background, borderColor: 'transparent' }), ...styles?.arrow },
          }}
          {...(zIndex !== undefined && { zIndex })}
        />
      )}
    </>
  )
}

/** Whoever walks there with the keyboard wants to know; the focus that a closing dialog gives back says nothing. */
let isWalking = true
globalThis.document?.addEventListener(
  'keydown',
  ({ key }) => {
    isWalking = /^(?:Tab|Arrow|Home|End)/.test(key)
  },
  true,
)
globalThis.document?.addEventListener(
  'pointerdown',
  () => {
    isWalking = false
  },
  true,
)

type Behaviour = Pick<AppTooltipProps, 'opened' | 'openDelay' | 'openOnTouch' | 'onOpenChange'>

function useOpenState(own: TargetProps, behaviour: Behaviour) {
  const { openDelay } = useProps('Tooltip', { openDelay: 0 }, { openDelay: behaviour.openDelay } as TooltipProps)
  const [ownState, setOwnState] = useState(false)
  const opened = behaviour.opened ?? ownState
  /** What was last asked for: a busy page draws it later, and the pointer may have gone by then. */
  const asked = useRef(false)
  const timer = useRef<number>(undefined)
  const tap = useRef<{ wasOpen: boolean } | null>(null)
  useEffect(() => () => clearTimeout(timer.current), [])

  const change = (next: boolean) => {
    clearTimeout(timer.current)
    if (next === (behaviour.opened ?? asked.current)) return
    asked.current = next
    if (behaviour.opened === undefined) setOwnState(next)
    behaviour.onOpenChange?.(next)
  }

  const handlers: TargetProps = {
    onPointerEnter: event => {
      own.onPointerEnter?.(event)
      if (event.pointerType !== 'mouse') return
      clearTimeout(timer.current)
      timer.current = window.setTimeout(() => change(true), openDelay)
    },
    onPointerLeave: event => {
      own.onPointerLeave?.(event)
      if (event.pointerType === 'mouse') change(false)
    },
    onFocus: event => {
      own.onFocus?.(event)
      if (!tap.current && isWalking && event.currentTarget.matches(':focus-visible')) change(true)
    },
    onBlur: event => {
      own.onBlur?.(event)
      change(false)
    },
    onKeyDown: event => {
      own.onKeyDown?.(event)
      tap.current = null
      if (event.key === 'Escape') change(false)
    },
  }
  if (!behaviour.openOnTouch) return { opened, handlers }

  handlers.onPointerDown = event => {
    own.onPointerDown?.(event)
    if (event.pointerType === 'mouse') {
      tap.current = null
      return
    }
    tap.current = { wasOpen: opened }
    event.preventDefault()
  }
  handlers.onPointerCancel = event => {
    own.onPointerCancel?.(event)
    tap.current = null
  }
  handlers.onPointerUp = event => {
    own.onPointerUp?.(event)
    // The click of this tap comes before the next turn.
    setTimeout(() => {
      tap.current = null
    })
  }
  handlers.onClick = event => {
    own.onClick?.(event)
    if (!tap.current) return
    event.preventDefault()
    change(!tap.current.wasOpen)
  }
  return { opened, handlers }
}
