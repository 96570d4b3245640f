/** In as few words as say which moment it was: the time of today, the day of this year. */
export function formatFileDate(time: number, language: string, now = new Date()): string {
  const date = new Date(time)
  const isThisYear = date.getFullYear() === now.getFullYear()
  const isToday = date.toDateString() === now.toDateString()
  return date.toLocaleString(language, {
    ...(!isThisYear && { year: '2-digit' }),
    ...(!isToday && { month: '2-digit', day: '2-digit' }),
    hour: '2-digit',
    minute: '2-digit',
    hourCycle: 'h23',
  })
}
