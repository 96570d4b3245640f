import { mkdirSync } from 'node:fs'
import { availableParallelism, homedir } from 'node:os'
import { join } from 'node:path'
import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'
import { findChromium } from './scripts/chromium.mjs'

const packagesOfThePage = [
  '@braintree/sanitize-url',
  'react',
  'react-dom',
  'react-dom/client',
  'react-dom/server',
  'react/jsx-runtime',
  'react/jsx-dev-runtime',
  '@dnd-kit/core',
  '@dnd-kit/sortable',
  '@ebay/nice-modal-react',
  '@mantine/core',
  '@mantine/hooks',
  '@modelcontextprotocol/client',
  '@modelcontextprotocol/server',
  '@tabler/icons-react',
  '@tanstack/react-query',
  '@tanstack/react-router',
  'ai',
  'axe-core',
  'cmdk',
  'diff',
  'es-toolkit',
  'gpt-tokenizer/encoding/cl100k_base',
  'hast-util-to-jsx-runtime',
  'i18next',
  'idb',
  'immer',
  'jotai',
  'jotai/utils',
  'katex',
  'katex/contrib/mhchem',
  'lru-cache',
  'mermaid',
  'pdfjs-dist/legacy/build/pdf.mjs',
  'photoswipe',
  'react-i18next',
  'react-virtuoso',
  'remark-gfm',
  'remark-math',
  'remark-parse',
  'remark-rehype',
  'unified',
  'unist-util-visit',
  'vfile',
  'zod',
  'zustand',
  'zustand/middleware',
  'zustand/middleware/immer',
  'zustand/shallow',
  'zustand/vanilla',
]

/** An empty home: the program starts people's shell, whose files may take seconds, or wait for each other. */
const home = join(homedir(), '.cache/parlane-tests/home')
mkdirSync(home, { recursive: true })

// A language that the system lacks is none to a shell, which complains of LC_ALL each time. Node speaks all of them.
if (process.env.LC_ALL) process.env.LANG = process.env.LC_ALL
delete process.env.LC_ALL

/** Limits that only something hanging reaches, also on a busy machine. */
const patient = {
  testTimeout: 60_000,
  hookTimeout: 60_000,
  expect: { poll: { timeout: 20_000 } },
  env: { HOME: home },
}

const wholeProgram = { ...patient, retry: 2, environment: 'node' as const }
/** Each has ports, folders and displays of its own, and waits for most of its time. */
const programsAtOnce = Math.min(3, Math.ceil(availableParallelism() / 2))
/** These hold the program to a time limit, or look at what is there for a moment only. */
const needTheMachine = ['main-process', 'window', 'window-closing', 'window-from-outside'].map(
  name => `tests/app/${name}.test.ts`,
)

export default defineConfig({
  test: {
    reporters: ['default', './tests/closing-line.ts'],
    projects: [
      {
        test: {
          ...patient,
          name: 'unit',
          sequence: { groupOrder: 0 },
          include: ['src/**/*.test.{ts,tsx}', 'tests/services/**/*.test.ts', 'scripts/**/*.test.ts'],
          environment: 'node',
        },
      },
      {
        plugins: [react(), tailwindcss()],
        json: { namedExports: false },
        // Named beforehand: a package first met during a run is bundled anew, and the page then holds React twice.
        // The highlighter comes file by file, each only when its language is met.
        optimizeDeps: { include: packagesOfThePage, exclude: ['shiki', '@shikijs/langs', '@shikijs/themes'] },
        test: {
          ...patient,
          retry: 2, // real windows and timers: what fails three times is a fault
          name: 'browser',
          sequence: { groupOrder: 1 },
          include: ['src/**/*.browser.{ts,tsx}'],
          setupFiles: './tests/fresh-page.ts',
          browser: {
            enabled: true,
            headless: true,
            locators: { exact: false }, // a test finds a button by the words that matter
            screenshotFailures: false,
            provider: playwright({
              launchOptions: {
                executablePath: findChromium(),
                args: [
                  '--disable-quic',
                  '--disable-background-networking',
                  '--disable-component-update',
                  '--disable-sync',
                ],
              },
            }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      {
        test: {
          ...wholeProgram,
          name: 'app',
          sequence: { groupOrder: 2 }, // the program's windows get the machine to themselves
          include: ['tests/app/**/*.test.ts'],
          exclude: needTheMachine,
          maxWorkers: programsAtOnce,
        },
      },
      {
        test: {
          ...wholeProgram,
          name: 'app, one by one',
          sequence: { groupOrder: 3 },
          include: needTheMachine,
          fileParallelism: false,
        },
      },
    ],
  },
})
