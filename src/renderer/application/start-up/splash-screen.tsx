import { createRoot } from 'react-dom/client'
import { InitPage } from './init-page'

/** A start that is faster shows nothing but the picture. */
const QUICK_START = 1000
const LONGEST_FADE = 600

/** The page's document shows the splash screen by itself; this explains it when it stays, and takes it away. */
export function openSplashScreen(): { close(): void } {
  const splash = document.querySelector('.splash-screen')
  const place = document.getElementById('log-root')
  const page = place && createRoot(place)
  const timer = setTimeout(() => page?.render(<InitPage />), QUICK_START)
  return {
    close() {
      clearTimeout(timer)
      const remove = () => {
        page?.unmount()
        splash?.remove()
      }
      splash?.classList.add('splash-screen-fade-out')
      splash?.addEventListener('animationend', remove, { once: true })
      setTimeout(remove, LONGEST_FADE)
    },
  }
}
