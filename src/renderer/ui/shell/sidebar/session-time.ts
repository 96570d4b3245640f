/** When a chat was created, as short as it can be said: "09:05" today, "02/03" this year, "23/12/24" before. */
export function formatSessionTime(time: number): string {
  const [date, now] = [new Date(time), new Date()]
  const day = `${twoDigits(date.getMonth() + 1)}/${twoDigits(date.getDate())}`
  if (date.getFullYear() !== now.getFullYear()) return `${twoDigits(date.getFullYear() % 100)}/${day}`
  const isToday = date.getMonth() === now.getMonth() && date.getDate() === now.getDate()
  return isToday ? `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}` : day
}

const twoDigits = (value: number) => String(value).padStart(2, '0')
