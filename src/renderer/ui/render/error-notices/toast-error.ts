import { delay } from 'es-toolkit'
import { getErrorMessage } from '../../../../shared/errors/error-status'
import { findTranslation, translate } from '../../../locales/translate'
import { translateReports } from '../../../models/translation/translate-reports'
import { rendererApplication } from '../../../platform/application'
import { NOTICE_DURATION, toastActions } from '../../../platform/ui-state/toasts'

const LONGEST_WAIT_MS = 8000

/**
 * Tells of a failure. `describe` words the notice around the reason, which is missing where nobody gave one. Below comes
 * the translation of a reason that no catalogue holds, as soon as it is there.
 */
export function toastError(error: unknown, describe: (reason?: string) => string): void {
  const reason = readReason(error)
  const content = describe(reason && translate.any(reason))
  if (reason && needsTranslation(reason)) void addTranslation(content, reason)
  else toastActions.add(content)
}

/** In the words of whoever failed, or else in these. */
export function describeFailure(error: unknown, text: string): string {
  const reason = readReason(error)
  return reason ? translate.any(reason) : text
}

function readReason(error: unknown): string | undefined {
  const reason = error ? getErrorMessage(error) : ''
  return reason.trim() ? reason : undefined
}

function needsTranslation(reason: string): boolean {
  const { language, skills } = rendererApplication.settings.getSettings()
  return language !== 'en' && skills.translationEnabled && findTranslation(reason) === undefined
}

/** The notice stays while its translation is on the way, and once more as long to be read. */
async function addTranslation(content: string, reason: string) {
  const id = toastActions.add(content, LONGEST_WAIT_MS)
  const begun = Date.now()
  const [translation] = (await Promise.race([translateReports([reason]), delay(LONGEST_WAIT_MS)])) ?? []
  const detail = translation === reason ? undefined : translation
  const duration = detail ? NOTICE_DURATION : Math.max(NOTICE_DURATION - (Date.now() - begun), 0)
  toastActions.change(id, { detail, duration })
}
