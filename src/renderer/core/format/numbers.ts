/** Roughly how many, for lists and labels: "128K tokens". */
export function formatCompactNumber(value: number, unit = ''): string {
  const count = shorten(value)
  return unit ? `${count} ${unit}` : count
}

function shorten(value: number): string {
  if (value >= 1_000_000) return `${(value / 1_000_000).toFixed(1)}M`
  if (value >= 1000) return `${Math.round(value / 1000)}K`
  return String(value)
}

const BYTE_UNITS = ['B', 'KB', 'MB', 'GB', 'TB', 'PB', 'EB', 'ZB', 'YB']

/** In steps of 1024, with one decimal where it says something: "1.5 KB", "50 MB". */
export function formatByteSize(bytes: number): string {
  let size = bytes
  let unit = 0
  while (size >= 1024 && unit < BYTE_UNITS.length - 1) {
    size /= 1024
    unit++
  }
  return `${Math.round(size * 10) / 10} ${BYTE_UNITS[unit]}`
}
