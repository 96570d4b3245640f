import type { GenerationService } from './generation-service'

/** The one that writes all replies of the page. What it needs stands higher up, so start-up builds it. */
export let currentGenerationService: GenerationService

export function setGenerationService(service: GenerationService): void {
  currentGenerationService = service
}
