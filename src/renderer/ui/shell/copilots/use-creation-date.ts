/*
 * Turns the creation time of a copilot into a translated sentence with a date written out in the
 * language of the settings.
 */
import type { Copilot } from '../../../agent/copilots/copilot'
import { useTranslate } from '../../../locales/translate'
import { useLanguage } from '../../../platform/settings/current-settings'

/** Tells when somebody made the copilot, if that is known. */
export function useCreationDate({ createdAt }: Copilot): string | undefined {
  const t = useTranslate()
  const language = useLanguage()
  // Zero counts as unknown, just like a missing time.
  if (!createdAt) return undefined
  const date = new Date(createdAt).toLocaleDateString(language, { year: 'numeric', month: 'long', day: 'numeric' })
  return t('Created on {{date}}', { date })
}
