import { rendererApplication } from '../../platform/application'
import { translateTexts } from './translate-texts'

/**
 * What services and other programs have reported, in the language of the interface; a report without a translation stays as
 * it is. Whatever people have put into their settings is not sent: keys, names, folders.
 */
export async function translateReports(reports: readonly string[], sourceLang?: string): Promise<string[]> {
  const settings = rendererApplication.settings.getSettings()
  const kept = listTexts(settings).filter(
    text => text.length >= SHORTEST_SECRET && reports.some(report => report.includes(text)),
  )
  return translateTexts(reports, settings.language, { sourceLang, kept })
}

/** Shorter ones are words of the program itself, such as "on" and "auto". */
const SHORTEST_SECRET = 5

function listTexts(value: unknown): string[] {
  if (typeof value === 'string') return [value]
  return typeof value === 'object' && value !== null ? Object.values(value).flatMap(listTexts) : []
}
