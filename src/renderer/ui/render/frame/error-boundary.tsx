import { Component, type ComponentType, type ErrorInfo, type ReactNode } from 'react'
import { sendReport } from '../../../platform/crash-reports/report-error'
import { getLogger } from '../../../platform/logging/logger'
import { DefaultErrorFallback } from './default-error-fallback'

interface ErrorBoundaryProps {
  children: ReactNode
  /** Takes the place of the children after a failure; `retry` draws them again. */
  fallback?: ComponentType<ErrorFallbackProps>
  /** For the log and for reports. */
  name?: string
  onError?: (error: Error) => void
  /** The children get a new chance when this changes. */
  resetKey?: string
}

export interface ErrorFallbackProps {
  error: Error
  retry: () => void
}

interface State {
  error: Error | null
  resetKey?: string
}

const log = getLogger('ErrorBoundary')

/** Keeps a failure while drawing to the part of the screen where it happened. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, State> {
  override state: State = { error: null }

  static getDerivedStateFromError(thrown: unknown): Partial<State> {
    return { error: toError(thrown) }
  }

  static getDerivedStateFromProps({ resetKey }: ErrorBoundaryProps, state: State): State | null {
    return resetKey === state.resetKey ? null : { error: null, resetKey }
  }

  override componentDidCatch(thrown: unknown, { componentStack }: ErrorInfo): void {
    const { name = 'ErrorBoundary', onError } = this.props
    const error = toError(thrown)
    log.error(`${name} caught an error:`, error, componentStack)
    sendReport(error, {
      domain: 'ui',
      operation: name,
      priority: 'critical',
      tags: { component: 'ui', errorBoundary: name },
      componentStack: componentStack ?? undefined,
    })
    onError?.(error)
  }

  override render(): ReactNode {
    const { children, fallback: Fallback = DefaultErrorFallback } = this.props
    const { error } = this.state
    return error ? <Fallback error={error} retry={() => this.setState({ error: null })} /> : children
  }
}

const toError = (thrown: unknown) => (thrown instanceof Error ? thrown : new Error(String(thrown)))
