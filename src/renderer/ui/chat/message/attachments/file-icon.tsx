/*
 * Shows a picture for a file by the ending of its name, or a plain outline where the ending isn't
 * listed. The table is written by picture and turned around once, on loading, into a map by
 * ending.
 */
import { IconFile } from '@tabler/icons-react'
import * as icons from '../../../render/icons/file-type-icons'

interface FileIconProps {
  filename: string
  className?: string
}

/** What kind of file it is, by the ending of its name. */
export function FileIcon({ filename, className }: FileIconProps) {
  // "a.tar.gz" looks up "gz". A name without a dot, or with nothing behind the last one, looks up
  // the empty string, which has no entry.
  const picture = pictures.get(/\.([^.]+)$/.exec(filename)?.[1] ?? '')
  if (!picture) return <IconFile aria-hidden stroke={1.5} className={className} />
  return <img src={picture} alt="" draggable={false} className={className} />
}

/**
 * Endings stand without their dot and exactly one space apart, as they are split at each space.
 * Should one stand in two rows, the later row wins.
 */
const endings: readonly [picture: string, endings: string][] = [
  [icons.mdIcon, 'md'],
  [icons.htmlIcon, 'htm htmx html'],
  [icons.docxIcon, 'doc docx'],
  [icons.pdfIcon, 'pdf'],
  [icons.xlsxIcon, 'xls xlsx'],
  [icons.pptIcon, 'pptx'],
  [icons.csvIcon, 'csv'],
  [icons.tsIcon, 'ts tsx'],
  [icons.jsIcon, 'js jsx'],
  [icons.jsonIcon, 'json'],
  [icons.cssIcon, 'css sass less scss styl stylus'],
  [icons.pythonIcon, 'py'],
  [icons.javaIcon, 'java'],
  [icons.cIcon, 'c h'],
  [icons.cppIcon, 'cpp cxx cc hh hpp hxx'],
  [icons.phpIcon, 'php'],
  [icons.goIcon, 'go'],
  [icons.swiftIcon, 'swift'],
  [icons.rubyIcon, 'rb'],
  [icons.cSharpIcon, 'cs'],
  [icons.rustIcon, 'rs'],
  [icons.shellIcon, 'sh cmd bat ps1 bash'],
  [icons.xmlIcon, 'xml'],
]
/**
 * "ts tsx" becomes two entries with the same picture.
 */
const pictures = new Map(endings.flatMap(([picture, names]) => names.split(' ').map(name => [name, picture])))
