import { storage } from '../../platform/storage'
import { downloadCatalogue } from './download-catalogue'
import { ModelRegistryCache } from './model-registry-cache'

/** The page's own. */
export const modelRegistry = new ModelRegistryCache({ storage, download: downloadCatalogue })
