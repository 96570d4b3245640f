import { getDefaultStore } from 'jotai'
import { expect, test } from 'vitest'
import { getCompactionUIState, setCompactionUIState } from './compaction-state'
import {
  cleanupSessionAtomCache,
  getDraft,
  getPreConstructedMessages,
  inputBoxPreConstructedMessageFamily,
  moveDraft,
} from './drafts'

const read = (chatId: string) => getDefaultStore().get(inputBoxPreConstructedMessageFamily(chatId))

test('whoever only reads a draft sees each change, also after it has moved to another chat', () => {
  const draft = getDraft('new')
  const watched: string[] = []
  const stop = getDefaultStore().sub(inputBoxPreConstructedMessageFamily('a'), () => watched.push(read('a').text))
  draft.setText('Look')
  draft.fillPicture(draft.reservePicture(), 'picture:1')
  expect(read('new')).toMatchObject({ text: 'Look', pictureKeys: ['picture:1'], attachments: [] })
  expect(read('new')).toBe(read('new'))

  moveDraft('new', 'a')
  expect(read('a')).toMatchObject({ text: 'Look', pictureKeys: ['picture:1'] })
  expect(read('new')).toMatchObject({ text: '', pictureKeys: [] })
  draft.setText('Look here')
  expect(watched).toEqual(['Look', 'Look here'])
  stop()
})

test('a draft goes with its chat', () => {
  getDraft('b').setText('A last thought')
  getDraft('b').save()
  getDraft('c').fillPicture(getDraft('c').reservePicture(), 'picture:c')
  setCompactionUIState('b', { status: 'running' })
  cleanupSessionAtomCache('b')
  expect(localStorage.getItem('draft-b')).toBeNull()
  expect(getDraft('b').text).toBe('')
  expect(getCompactionUIState('b').status).toBe('idle')
  expect(getPreConstructedMessages().flatMap(({ pictureKeys }) => pictureKeys)).toContain('picture:c')
})
