/*
 * Renders the line about the terms and the privacy policy. Its links are buttons that resolve a
 * path such as /terms against the site's origin and pass the full address to platform.openLink,
 * without a login token.
 */
import { Anchor } from '@mantine/core'
import { useTranslate } from '../../../locales/translate'
import { platform } from '../../../platform/desktop/platform'
import { normalizeTargetUrl } from './website-links'

export function LegalLine() {
  const t = useTranslate()
  const link = (path: string, text: string) => (
    // The full stop stays with the last word.
    <span className="whitespace-nowrap">
      <Anchor component="button" type="button" inherit onClick={() => platform.openLink(normalizeTargetUrl(path).href)}>
        {text}
      </Anchor>
      .
    </span>
  )
  return (
    <p className="text-xs text-tint-tertiary">
      {t('By continuing, you agree to our')} {link('/terms', t('Terms of Service'))} {t('Read our')}{' '}
      {link('/privacy', t('Privacy Policy'))}
    </p>
  )
}
