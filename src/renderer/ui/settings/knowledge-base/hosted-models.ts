// What the hosted service does for knowledge bases: it brings all models that one needs, for those who are signed in.
import { useQuery } from '@tanstack/react-query'
import { parseKnowledgeBaseModelString } from '../../../../shared/knowledge-base/model-strings'
import type { KnowledgeBase } from '../../../../shared/knowledge-base/requests'
import { fetchRemoteConfig } from '../../../models/hosted/remote-config'
import { settingsNavigation } from '../../../platform/ui-state/settings-navigation'
import { useAuthTokens } from '../account/use-auth-tokens'

export function useHostedModels() {
  const { isLoggedIn: isSignedIn } = useAuthTokens()
  const { data, isError, isLoading } = useQuery({
    queryKey: ['knowledge-base-models'],
    queryFn: async () => (await fetchRemoteConfig('knowledge_base_models')).knowledge_base_models ?? null,
    enabled: isSignedIn,
    retry: false, // The client has tried several times by then.
  })
  return {
    isSignedIn,
    models: isSignedIn ? data : undefined,
    isMissing: isSignedIn && !isLoading && (isError || !data),
  }
}

/** Bases from before people could choose don't say it, but their models do. */
export function usesHostedModels({ providerMode, embeddingModel }: KnowledgeBase): boolean {
  if (providerMode) return providerMode === 'parlane-ai'
  return parseKnowledgeBaseModelString(embeddingModel)?.providerId === 'parlane-ai'
}

export const goToAccount = () => settingsNavigation.navigateToSettings('parlane-ai')
