import { encodeBase64 } from '../../../../shared/base64'
import { inlineSandboxHtmlAssets } from '../../../core/artifacts/inline-assets'
import { platform } from '../../../platform/desktop/platform'

const MAX_BYTES = 32 * 1024 * 1024

/** A page that a model has made of several files, as one that works anywhere. */
export async function readSandboxHtml(path: string): Promise<string> {
  const page = await platform.sandboxReadFileBytes({ filePath: path, maxBytes: MAX_BYTES })
  if (!page.success) throw new Error(page.error)
  return inlineSandboxHtmlAssets(new TextDecoder().decode(page.bytes), path, async asset => {
    const file = await platform.sandboxReadFileBytes({ filePath: asset, maxBytes: MAX_BYTES })
    return file.success ? { success: true, base64: encodeBase64(file.bytes) } : { success: false }
  })
}
