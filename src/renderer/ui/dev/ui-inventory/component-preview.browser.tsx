/*
 * Renders `ComponentPreview` in a real browser page with a made-up catalogue item, once with links
 * and once without. The first test follows the frame from link to link, the second reads the
 * wording chosen for states.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { showOnPage } from '../../render/theme/test-page'
import { ComponentPreview } from './component-preview'
import type { InventoryItem } from './inventory-item'

/**
 * Seven links are one more than the buttons shown at once, which gives the "+1". Link 1 has no
 * address for a frame, so that choosing it must fall back to its `href`.
 */
const item: InventoryItem = {
  path: 'src/renderer/ui/quay',
  title: 'ui/quay',
  kind: 'component',
  area: 'chat',
  components: ['Quay'],
  platforms: ['all'],
  platformNotes: [],
  previewModes: [],
  states: ['loadingError', 'opened'],
  variants: [],
  text: [],
  stories: [],
  previewLinks: Array.from({ length: 7 }, (_, number) => ({
    label: `Story ${number}`,
    kind: 'storybook',
    href: `about:blank?page=${number}`,
    iframeHref: number === 1 ? undefined : `about:blank?frame=${number}`,
  })),
}

// The frame starts with link 0 and its `iframeHref`, then a click on link 1 puts `page=1` into the
// same frame instead of opening it elsewhere.
test('a component with stories is shown in a frame, each story at a click', async () => {
  showOnPage(<ComponentPreview item={item} />)
  const frame = page.getByTitle('Real component preview')
  await expect.element(frame).toHaveAttribute('src', 'about:blank?frame=0')
  await page.getByRole('button', { name: 'Story 1' }).click()
  await expect.element(frame).toHaveAttribute('src', 'about:blank?page=1')
  await expect.element(page.getByText('+1', { exact: true })).toBeVisible()
})

// `loadingError` fits both the loading and the error pattern; the description takes loading, which
// is listed first.
test('what a state means is told by its name, a running process before a failure', async () => {
  showOnPage(<ComponentPreview item={{ ...item, previewLinks: [] }} />)
  await expect.element(page.getByText('Missing real fixture')).toBeVisible()
  await expect.element(page.getByText('Progress indicator active')).toBeVisible()
  await expect.element(page.getByText('Expanded content visible')).toBeVisible()
})
