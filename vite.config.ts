import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'
import { uiInventory } from './scripts/ui-inventory.mjs'

/** The page: what the program's window shows. */
export default defineConfig({
  root: 'src/renderer',
  base: './',
  plugins: [react(), tailwindcss(), uiInventory()],
  json: { namedExports: false }, // hands texts to the browser as JSON, which it reads ten times faster
  worker: { format: 'es' },
  // Bundled at the first code block of all, they would make a page in development load again.
  optimizeDeps: { exclude: ['shiki', '@shikijs/langs', '@shikijs/themes'] },
  build: {
    emptyOutDir: true,
    target: 'chrome120',
    modulePreload: { polyfill: false },
    assetsInlineLimit: 0,
    chunkSizeWarningLimit: 4000,
    sourcemap: true,
  },
})
