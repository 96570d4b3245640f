import { useParams } from '@tanstack/react-router'
import { ORVENNA_PROVIDER_ID } from '../../../../shared/providers/orvenna'
import { ModelService } from '../model-service/model-service'
import { ProviderSettings } from './provider-settings'

/** The page of the provider that the path names. Orvenna's is that of the model service, where nobody can delete it. */
export function ProviderPage() {
  const { providerId = '' } = useParams({ strict: false })
  if (providerId === ORVENNA_PROVIDER_ID) return <ModelService />
  return <ProviderSettings key={providerId} providerId={providerId} />
}
