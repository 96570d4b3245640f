/** Stands in for the usage statistics, which the program doesn't have yet: nothing is sent. */
export function trackEvent(_name: string, _properties: Readonly<Record<string, string | boolean>>): void {}
