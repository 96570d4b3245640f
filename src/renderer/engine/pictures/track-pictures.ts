import type { ImageGeneration } from '../../../shared/session/image-generation'
import { trackEvent } from '../../platform/analytics/usage-events'
import { nameModel, nameProvider } from '../replies/run/generate-event'
import { countMissing } from './outcome'

export function trackPictures(record: ImageGeneration, more: { path?: 'direct' } = {}): void {
  const { provider, modelId } = record.model
  trackEvent('generate_image', {
    provider: nameProvider(provider),
    model: nameModel(provider, modelId),
    num_images: String(countMissing(record)),
    has_reference: String(record.referenceImages.length > 0),
    ...more,
  })
}
