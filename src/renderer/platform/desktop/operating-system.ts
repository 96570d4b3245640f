const systems = [
  ['Windows', 'Windows'],
  ['Mac', 'Mac'],
  ['Linux', 'Linux'],
  ['Android', 'Android'],
  ['iPhone', 'iOS'],
  ['iPad', 'iOS'],
  ['iPod', 'iOS'],
] as const

/** The operating system that the web view names. */
export function getOS(userAgent = navigator.userAgent) {
  return systems.find(([mark]) => userAgent.includes(mark))?.[1] ?? 'Unknown'
}
