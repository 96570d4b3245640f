/*
 * Checks the states of an image task that the program is not working on itself, above all that a
 * task id separates "resumable" from "interrupted".
 */
import { expect, test } from 'vitest'
import { getImageTaskState } from './image-task-state'

test.each([
  ['is still being read', undefined, 'running'],
  ['people have deleted', null, 'gone'],
  ['nobody works on', { status: 'generating', taskId: undefined }, 'interrupted'],
  ['the service still works on', { status: 'generating', taskId: 'task' }, 'resumable'],
] as const)('the pictures of a record that %s are told as "%s"', (_, record, state) =>
  expect(getImageTaskState({ record, isCurrent: false })).toBe(state),
)
