/**
 * Accepts exactly `desktop`; the comparison is case-sensitive.
 */
export function isDesktopLikePlatform(platformType: string): boolean {
  return platformType === 'desktop'
}
