import { addresses } from '../../../../shared/addresses'
import { getLanguage } from '../../../platform/settings/current-settings'

export type HelpPage = 'faqs' | 'advanced_file_processing' | 'advanced_url_processing' | 'custom_provider'

/** A page of the maker's site in the language of the interface; `origin` says which link led there. */
export function getHelpPage(page: HelpPage, origin: string): string {
  return `${addresses.siteOrigin}/redirect_app/${page}/${getLanguage()}?utm_source=app&utm_content=${origin}`
}
