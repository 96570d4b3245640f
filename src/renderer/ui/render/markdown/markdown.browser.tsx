import type { ReactNode } from 'react'
import { expect, test } from 'vitest'
import { showOnPage } from '../theme/test-page'
import { BlockCodeCollapsedStateProvider } from './code/collapsed-state'
import { Markdown } from './markdown'

const fence = '```'
const withFolds = (children: ReactNode) => (
  <BlockCodeCollapsedStateProvider defaultCollapsed>{children}</BlockCodeCollapsedStateProvider>
)

test('code gets its colours', async () => {
  showOnPage(withFolds(<Markdown uniqueId="a">{`${fence}ts\nconst a = 1 < 2\n${fence}`}</Markdown>))
  await expect.poll(() => document.querySelectorAll('.line span[style]').length, { timeout: 10_000 }).toBeGreaterThan(1)
  expect(document.querySelector('.line')?.textContent).toBe('const a = 1 < 2')
})
