// Errors go to the crash-report service while people allow it, and only as far as the event processor lets them.
import type { Client, ErrorEvent, Scope } from '@sentry/core'
import { mapValues } from 'es-toolkit'
import { version } from '../../../package.json'
import { addresses } from '../../shared/addresses'
import { createSentryEventProcessor, type Priority } from '../../shared/crash-reports/event-processor'
import type { PageError } from '../../shared/crash-reports/page-error'
import { ReportContext } from '../../shared/crash-reports/report-context'
import { sanitizeText } from '../../shared/crash-reports/sanitize'
import { normalizeErrorForSentry } from '../../shared/crash-reports/thrown-values'
import { cutText } from '../../shared/cut-text'
import type { CrashReporter } from '../../shared/models/call/model-dependencies'
import { log } from '../logging/logger'
import type { Store } from '../store/store'
import { onlyOwnPlaces } from './own-places'
import { keepOwnWords } from './own-words'

export interface FailurePlace {
  domain: string
  operation: string
  handled: boolean
  priority: Priority
  extras?: Record<string, unknown>
}

interface Running {
  client: Client
  newScope(): Scope
  /** How often each failure was told. Those of the page, which may be many, don't silence the others. */
  told: { main: Map<string, number>; page: Map<string, number> }
}

const TIME_TO_SEND = 2000
/** A failure in a loop would else be told sixty times a second. */
const MOST_OF_THE_SAME = 10
const MOST_FAILURES = 200
/** In characters. One may quote a whole file. */
const LONGEST_MESSAGE = 1000
const ALWAYS_TRACED = ['knowledge-base-file', 'knowledge-base-db', 'knowledge-base']

export class MainSentryAdapter extends ReportContext implements CrashReporter {
  /** The client, once it has loaded; null while people don't allow reports. Changes follow one another. */
  private running: Promise<Running | null> = Promise.resolve(null)
  private isAllowed = () => false

  /** Follows the consent that the settings hold, from now on. Gives a way to stop. */
  followConsent(store: Pick<Store, 'get' | 'onChange'>): () => void {
    this.isAllowed = () => allowsReports(store.get('settings'))
    this.initSentry()
    return store.onChange((content, previous) => {
      if (allowsReports(content.settings) !== allowsReports(previous.settings)) this.initSentry()
    })
  }

  /** Starts or stops the client as the settings say; true when it runs afterwards. */
  async initSentry(): Promise<boolean> {
    this.running = this.running
      .then(async running => {
        if (this.isAllowed()) return running ?? this.start()
        await running?.client.close(TIME_TO_SEND)
        return null
      })
      .catch(error => {
        log.error('Crash reports could not start or stop:', error)
        return null
      })
    return (await this.running) !== null
  }

  captureException(error: unknown): void {
    const { tags, extras } = this.current
    this.running
      .then(running => {
        if (!running) return
        const failure = normalizeErrorForSentry(error)
        if (!isNews(running.told.main, tags.operation, failure)) return
        const scope = running.newScope().setTags(tags).setExtras(extras)
        running.client.captureException(failure, undefined, scope)
      })
      // Unhandled, it would be reported in its turn, and fail again.
      .catch(failure => log.error('An error could not be reported:', failure))
  }

  /** A part of the screen is drawn anew as people scroll past it: it tells of the same failure once. */
  async capturePageError(report: PageError): Promise<void> {
    const running = await this.running
    if (!running) return
    const { name, message, stack, operation, tags, extras, componentStack } = report
    if (!isNews(running.told.page, operation, report, tags.errorBoundary ? 1 : MOST_OF_THE_SAME)) return

    const scope = running
      .newScope()
      .setTags({ ...tagsOf(report), ...mapValues(tags, sanitizeText) })
      .setTags({ error_source: 'renderer', build_target: 'desktop', build_platform: process.platform })
      .setExtras(extras)
      .addEventProcessor(event => ({ ...event, platform: 'javascript' }))
    if (componentStack) scope.setContext('react', { componentStack, errorBoundary: tags.errorBoundary })
    const error = Object.assign(new Error(message), { name, stack })
    running.client.captureException(error, { mechanism: { type: 'generic', handled: report.handled } }, scope)
  }

  async flushSentry(timeoutMs: number): Promise<void> {
    await (await this.running)?.client.flush(timeoutMs)
  }

  private async start(): Promise<Running | null> {
    if (!addresses.crashReports) return null
    const [{ createStackParser, createTransport, Scope }, { nodeStackLineParser, ServerRuntimeClient }] =
      await Promise.all([import('@sentry/core'), import('@sentry/core/server')])
    const processors = {
      main: createSentryEventProcessor({ dedupeOriginalExceptions: true, normalSampleRate: 0.2, source: 'main' }),
      renderer: createSentryEventProcessor({
        dedupeOriginalExceptions: false,
        normalSampleRate: 0.1,
        source: 'renderer',
      }),
    }
    const client = new ServerRuntimeClient({
      dsn: addresses.crashReports,
      environment: 'production',
      release: version,
      platform: 'node',
      integrations: [],
      stackParser: onlyOwnPlaces(createStackParser(nodeStackLineParser())),
      maxValueLength: LONGEST_MESSAGE,
      sampleRate: 1,
      tracesSampler: ({ attributes }) => (ALWAYS_TRACED.includes(String(attributes?.component)) ? 1 : 0.1),
      transport: options =>
        createTransport(options, async ({ body }) => {
          const response = await fetch(options.url, {
            method: 'POST',
            body: typeof body === 'string' ? body : new Uint8Array(body),
            signal: AbortSignal.timeout(30_000),
          })
          await response.body?.cancel() // it may never end
          return {
            statusCode: response.status,
            headers: {
              'x-sentry-rate-limits': response.headers.get('x-sentry-rate-limits'),
              'retry-after': response.headers.get('retry-after'),
            },
          }
        }),
      beforeSend: async (event: ErrorEvent, hint) => {
        const process = processors[event.tags?.error_source === 'renderer' ? 'renderer' : 'main']
        const clean = this.isAllowed() && process(event, hint)
        if (!clean) return null
        await keepOwnMessages(clean)
        // The service would else note the address that a report of a page comes from.
        clean.sdk = { ...clean.sdk, settings: { infer_ip: 'never' } }
        return this.isAllowed() ? clean : null
      },
    })
    client.init()
    return {
      client,
      told: { main: new Map(), page: new Map() },
      newScope: () => new Scope().setTags({ platform: 'desktop', app_version: version, error_source: 'main' }),
    }
  }
}

export const sentry = new MainSentryAdapter()

export function reportMainProcessError(error: unknown, context: FailurePlace): void {
  sentry.withScope(scope => {
    for (const [name, value] of Object.entries(tagsOf(context))) scope.setTag(name, value)
    for (const [name, value] of Object.entries(context.extras ?? {})) scope.setExtra(name, value)
    sentry.captureException(error)
  })
}

const tagsOf = ({ domain, operation, handled, priority }: FailurePlace) => ({
  component: domain,
  error_domain: domain,
  operation,
  error_operation: operation,
  error_handled: String(handled),
  error_priority: priority,
})

/** Notes that a failure is told, unless it was often enough. */
function isNews(told: Map<string, number>, operation = '', { name, message }: Error, most = MOST_OF_THE_SAME): boolean {
  const failure = JSON.stringify([operation, name, cutText(message, LONGEST_MESSAGE)])
  const times = told.get(failure) ?? 0
  if (times >= most || told.size >= MOST_FAILURES) return false
  told.set(failure, times + 1)
  return true
}

async function keepOwnMessages({ exception }: ErrorEvent): Promise<void> {
  for (const failure of exception?.values ?? []) {
    if (failure.value) failure.value = await keepOwnWords(failure.value, failure.stacktrace?.frames ?? [])
  }
}

function allowsReports(settings: unknown): boolean {
  return (settings as { allowReportingAndTracking?: unknown } | undefined)?.allowReportingAndTracking === true
}
