/**
 * The languages that people can read the program in, besides English. A catalogue that still lacks texts is not imported:
 * nobody should see half a language.
 *
 * Each is text until its language is chosen: a start reads one of them, not all.
 */
import ar from './ar.json?raw'
import de from './de.json?raw'
import es from './es.json?raw'
import fr from './fr.json?raw'
import itIT from './it-IT.json?raw'
import ja from './ja.json?raw'
import ko from './ko.json?raw'
import nbNO from './nb-NO.json?raw'
import ptPT from './pt-PT.json?raw'
import ru from './ru.json?raw'
import sv from './sv.json?raw'
import tr from './tr.json?raw'
import zhHans from './zh-Hans.json?raw'
import zhHant from './zh-Hant.json?raw'

export const catalogues: Readonly<Partial<Record<string, string>>> = {
  ar,
  de,
  es,
  fr,
  'it-IT': itIT,
  ja,
  ko,
  'nb-NO': nbNO,
  'pt-PT': ptPT,
  ru,
  sv,
  tr,
  'zh-Hans': zhHans,
  'zh-Hant': zhHant,
}
