/** Stands in for the usage statistics, which the program doesn't have yet: nothing is sent. */
export function trackEvent(_name: string, _properties: Readonly<Record<string, string | boolean>>): void {}

/** Exact numbers would tell people apart. */
export function bucketPlausibleCount(count: number): string {
  if (count <= 1) return String(count)
  return count <= 5 ? '2_5' : '6_plus'
}
