import type { FileHandle } from 'node:fs/promises'
import { type CreateReadableOptions, Reader } from '@zip.js/zip.js'

/** Reads the parts of an archive on disk that are asked for. */
export class FileReader extends Reader<FileHandle> {
  constructor(private readonly file: FileHandle) {
    super(file)
  }

  override async init(): Promise<void> {
    this.size = (await this.file.stat()).size
  }

  /** The disk is asked less often than the library would by itself. */
  override createReadable(options: CreateReadableOptions): ReadableStream<Uint8Array> {
    return super.createReadable({ ...options, chunkSize: 1024 * 1024 })
  }

  override async readUint8Array(index: number, length: number): Promise<Uint8Array> {
    const { buffer, bytesRead } = await this.file.read(new Uint8Array(length), 0, length, index)
    return buffer.subarray(0, bytesRead)
  }
}
