/** Whether requests can go through this: "host:port", or with one of the schemes that both the program and its browser know. */
export function isProxyAddress(text: string): boolean {
  const address = text.includes('://') ? text : `http://${text}`
  return URL.canParse(address) && /^(https?|socks[45]?):$/.test(new URL(address).protocol) && !/\s/.test(text)
}
