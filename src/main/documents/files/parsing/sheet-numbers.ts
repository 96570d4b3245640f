// A workbook stores dates and times as numbers of days. Only the style of the cell tells that they are none.
import type { Archive } from './archive'
import { localName } from './running-text'

export type NumberStyle = 'number' | 'date' | 'duration'

const DAY = 24 * 60 * 60 * 1000
/** Formats that every program knows by their number, without a text in the file. */
const KNOWN_DATES = /^(1[4-9]|2[0-2]|2[7-9]|3[0-6]|45|47|5[0-8])$/
const KNOWN_DURATION = '46'

/** What the number in a cell is, by the number of the cell's style. */
export async function readNumberStyles(archive: Archive, path: string | undefined): Promise<NumberStyle[]> {
  const styles: NumberStyle[] = []
  if (!path) return styles
  const formats = new Map<string, string>()
  let isCellStyles = false
  await archive.readXml(path, {
    onopentag(name, { numFmtId: id = '', formatCode: format = '' }) {
      const element = localName(name)
      if (element === 'numFmt') formats.set(id, format)
      if (element === 'cellXfs') isCellStyles = true
      if (element === 'xf' && isCellStyles) styles.push(judgeFormat(id, formats.get(id)))
    },
    onclosetag(name) {
      if (localName(name) === 'cellXfs') isCellStyles = false
    },
  })
  return styles
}

function judgeFormat(id: string, format: string | undefined): NumberStyle {
  if (format === undefined) return KNOWN_DATES.test(id) ? 'date' : id === KNOWN_DURATION ? 'duration' : 'number'
  const code = format.replace(/"[^"]*"|[\\_*]./g, '')
  if (/\[(h+|m+|s+)\]/i.test(code)) return 'duration'
  return /[ymdhs]/i.test(code.replace(/\[[^\]]*\]/g, '')) ? 'date' : 'number'
}

/** As 15 digits, a date, a time of day or hours and minutes. */
export function showNumber(value: string, style: NumberStyle = 'number', startsIn1904 = false): string {
  const number = Number(value)
  if (!Number.isFinite(number)) return value
  if (style === 'number') return String(Number(number.toPrecision(15)))
  const seconds = Math.round((number * DAY) / 1000)
  if (style === 'duration') {
    const parts = [seconds / 3600, (seconds / 60) % 60, seconds % 60]
    return parts.map(part => String(Math.trunc(part)).padStart(2, '0')).join(':')
  }
  const start = startsIn1904 ? Date.UTC(1904, 0, 1) : Date.UTC(1899, 11, 30)
  const date = new Date(start + seconds * 1000)
  if (number < 0 || Number.isNaN(date.getTime())) return value
  const [day = '', time = ''] = date.toISOString().slice(0, 19).split('T')
  if (number < 1) return time
  return time === '00:00:00' ? day : `${day} ${time}`
}
