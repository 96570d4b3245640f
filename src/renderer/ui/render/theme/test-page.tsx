/** For component tests in the browser: draws something as the program would, and looks for what shuts people out. */
import NiceModal from '@ebay/nice-modal-react'
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import axe from 'axe-core'
import type { ReactNode } from 'react'
import { flushSync } from 'react-dom'
import { createRoot, type Root } from 'react-dom/client'
import { onTestFinished } from 'vitest'
import '../../styles/index.css'
import { type RendererApplication, rendererApplication } from '../../../platform/application'
import { ThemeProvider } from './theme-provider'

interface Appearance {
  colorScheme?: 'light' | 'dark'
  dir?: 'ltr' | 'rtl'
}

/** Draws the element until the test ends, with dialogs and all that the application remembers. Call `draw` again to hand it new properties. */
export function showOnPage(element: ReactNode, { colorScheme = 'light', dir = 'ltr' }: Appearance = {}) {
  // Many components need no application.
  const queryClient = (rendererApplication as RendererApplication | undefined)?.queryClient ?? new QueryClient()
  const host = document.body.appendChild(document.createElement('div'))
  const root: Root = createRoot(host)
  // With all its effects: what a test sees also answers it.
  const draw = (next: ReactNode) =>
    flushSync(() =>
      root.render(
        <QueryClientProvider client={queryClient}>
          <ThemeProvider colorScheme={colorScheme} dir={dir}>
            <NiceModal.Provider>{next}</NiceModal.Provider>
          </ThemeProvider>
        </QueryClientProvider>,
      ),
    )
  onTestFinished(() => {
    root.unmount()
    host.remove()
  })
  draw(element)
  return { draw }
}

/** One line for each fault: the rule and the element that breaks it. */
export async function findAccessibilityFaults(): Promise<string[]> {
  await atRest()
  const { violations } = await axe.run(document, {
    iframes: false, // a framed page without rights would be waited for, as it never answers
    // A component alone has no landmarks and no main heading.
    rules: {
      region: { enabled: false },
      'landmark-one-main': { enabled: false },
      'page-has-heading-one': { enabled: false },
    },
  })
  return violations.flatMap(({ id, nodes }) => nodes.map(node => `${id}: ${node.html.slice(0, 200)}`))
}

/** A text that still fades in has too little contrast, and a click on something that still moves may miss it. */
export async function atRest(): Promise<void> {
  const nextFrame = () => new Promise(resolve => requestAnimationFrame(resolve))
  await nextFrame()
  await nextFrame()
  const fading = document.getAnimations().filter(({ effect }) => effect?.getComputedTiming().endTime !== Infinity)
  await Promise.allSettled(fading.map(animation => animation.finished))
}

/** As people pick it from their disk. */
export async function drawPictureFile(width = 1): Promise<File> {
  const canvas = new OffscreenCanvas(width, 1)
  canvas.getContext('2d')
  return new File([await canvas.convertToBlob()], 'a.png', { type: 'image/png' })
}
