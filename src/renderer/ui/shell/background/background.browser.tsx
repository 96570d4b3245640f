/*
 * Measures pictures with getImageSizeFromUrl in a browser, where images really decode, and checks
 * that each way of failing rejects with its own message.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { getImageSizeFromUrl } from './get-image-size-from-url'

function draw(width: number, height: number): string {
  const canvas = document.createElement('canvas')
  // Nothing is painted: a blank canvas still encodes as a picture of its size.
  Object.assign(canvas, { width, height })
  return canvas.toDataURL()
}

test('a picture tells its natural size, and what is none fails', async () => {
  expect(await getImageSizeFromUrl(draw(30, 20))).toEqual({ width: 30, height: 20 })
  await expect(getImageSizeFromUrl('data:image/png;base64,AA==')).rejects.toThrow('Failed to load image')
})

test('nobody waits for a picture that is not wanted any more, or never comes', async () => {
  await expect(getImageSizeFromUrl(draw(1, 1), AbortSignal.abort())).rejects.toThrow('Image loading aborted')
  // Faked before the calls below, because each call sets its timer at once.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const never = 'https://192.0.2.1/picture.png'
  const leaving = new AbortController()
  const left = getImageSizeFromUrl(never, leaving.signal)
  leaving.abort()
  await expect(left).rejects.toMatchObject({ name: 'AbortError', message: 'Image loading aborted' })
  const late = getImageSizeFromUrl(never)
  // Exactly the time limit, so the timer fires here without any real waiting.
  vi.advanceTimersByTime(30_000)
  await expect(late).rejects.toThrow('Image loading timed out')
})
