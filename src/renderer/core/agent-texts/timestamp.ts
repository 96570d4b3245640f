/** As in "2024-07-17 14:30 (UTC+08:00)"; without an offset in minutes, in the time of this machine. */
export function formatTimestampWithZone(
  time: number,
  offsetMinutes: number = -new Date(time).getTimezoneOffset(),
): string {
  const [date, clock] = new Date(time + offsetMinutes * 60_000).toISOString().split('T')
  const offset = Math.abs(offsetMinutes)
  const hours = String(Math.trunc(offset / 60)).padStart(2, '0')
  const minutes = String(offset % 60).padStart(2, '0')
  return `${date} ${clock?.slice(0, 5)} (UTC${offsetMinutes < 0 ? '-' : '+'}${hours}:${minutes})`
}
