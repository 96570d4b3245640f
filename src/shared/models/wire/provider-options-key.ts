/** The SDK reads a compatible provider's options under the first part of its name. */
export function getOpenAICompatibleProviderOptionsKey(providerName: string): string {
  return (providerName.split('.')[0] ?? '').trim()
}
