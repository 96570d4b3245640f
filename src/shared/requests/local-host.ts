const LOCAL_ADDRESS = /^(127|10|192\.168|172\.(1[6-9]|2\d|3[01]))\./
const IP_ADDRESS = /^\d+\.\d+\.\d+\.\d+$/

/** Whether an address leads to this machine or the local network, as those of local model servers do. */
export function isLocalHost(address: string): boolean {
  if (!URL.canParse(address)) return false
  const host = new URL(address).hostname
  // A name may begin like a local address: "10.example.com" lies elsewhere.
  return host === 'localhost' || host === '[::1]' || (IP_ADDRESS.test(host) && LOCAL_ADDRESS.test(host))
}
