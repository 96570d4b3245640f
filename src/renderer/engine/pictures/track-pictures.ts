import type { ImageGeneration } from '../../../shared/session/image-generation'
import { trackEvent } from '../../platform/analytics/track-event'
import { countMissing } from './outcome'

export function trackPictures(record: ImageGeneration, more: { path?: 'direct' } = {}): void {
  trackEvent('generate_image', {
    ...record.model,
    pictures: countMissing(record),
    references: record.referenceImages.length,
    ...more,
  })
}
