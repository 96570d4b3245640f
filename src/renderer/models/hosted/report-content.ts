import { addresses } from '../../../shared/addresses'
import { tellHostedServiceOnce } from './hosted-requests'

export interface ContentReport {
  /** What is reported: its text, or the id of what has none. */
  id: string
  type: string
  details: string
}

/** Tells the hosted service that something is harmful or out of place. */
export function reportContent(report: ContentReport, signal?: AbortSignal): Promise<void> {
  return tellHostedServiceOnce(`${addresses.apiOrigin}/api/report_content`, report, signal)
}
