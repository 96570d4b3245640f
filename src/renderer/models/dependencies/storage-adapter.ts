import type { ModelStorage } from '../../../shared/models/call/model-dependencies'
import { blobToDataUrl, isHttpImageSource } from '../../core/images/image-sources'

interface BlobStorage {
  getBlob: (key: string) => Promise<string | null>
  setBlob: (key: string, text: string) => Promise<void>
}

/** Keeps the pictures that models send with those of the chats. */
export class RendererModelStorageAdapter implements ModelStorage {
  constructor(
    private readonly blobs: BlobStorage,
    private readonly createPictureStorageKey: (kind: string) => string,
  ) {}

  async saveImage(kind: string, dataUrl: string): Promise<string> {
    const key = this.createPictureStorageKey(kind)
    await this.blobs.setBlob(key, dataUrl)
    return key
  }

  /** A web address is its own picture: the service fetches it. */
  async getImage(storageKey: string): Promise<string> {
    if (isHttpImageSource(storageKey)) return storageKey
    const text = await this.blobs.getBlob(storageKey)
    return text ? blobToDataUrl(text) : ''
  }
}
