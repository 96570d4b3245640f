/*
 * Checks by a table of paths that names are cut after the last slash of either kind, and that a
 * preview is offered only inside a parlane-sandbox folder which is not reached through a network
 * path.
 */
import { expect, test } from 'vitest'
import { getLocalFileName, getPreviewKind } from './artifact-files'

// For "folder/" the piece after the last slash is empty, so the whole path stands in as the name.
test.each([
  ['/tmp/parlane-sandbox/a/chart.PNG', 'chart.PNG', 'picture'],
  ['C:\\Users\\Ann\\parlane-sandbox\\a\\notes.old.md', 'notes.old.md', 'text'],
  ['/data/parlane-sandbox/a/page.html', 'page.html', 'page'],
  ['/data/parlane-sandbox/a.md/README', 'README', undefined],
  ['/home/ann/notes.md', 'notes.md', undefined],
  ['//host/parlane-sandbox/a.png', 'a.png', undefined],
  ['\\\\host\\parlane-sandbox\\a.png', 'a.png', undefined],
  ['folder/', 'folder/', undefined],
])('%s is named %s and shown as %s', (path, name, kind) => {
  expect([getLocalFileName(path), getPreviewKind(path)]).toEqual([name, kind])
})
