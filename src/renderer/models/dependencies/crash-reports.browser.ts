import { expect, test, vi } from 'vitest'
import { platform } from '../../platform/desktop/platform'
import { RendererSentryAdapter } from './crash-reports'

test('a failure of the model layer is reported with what the layer says of it, and the next one without', async () => {
  const reported = vi.spyOn(platform, 'reportError').mockResolvedValue()
  const reporter = new RendererSentryAdapter()
  reporter.withScope(scope => {
    scope.setTag('component', 'ai-provider')
    scope.setTag('operation', 'chat_completion')
    scope.setTag('error_priority', 'high')
    scope.setExtra('messageCount', 3)
    reporter.captureException(new Error('Garbled'))
  })
  reporter.captureException('no error at all')
  await expect.poll(() => reported.mock.calls.length).toBe(2)
  const [first, second] = reported.mock.calls.map(([report]) => report)
  expect(first).toMatchObject({
    ...{ message: 'Garbled', domain: 'ai-provider', operation: 'chat_completion', priority: 'high' },
    extras: { messageCount: 3 },
  })
  expect(second).toMatchObject({
    name: 'NonErrorException',
    domain: 'models',
    priority: 'normal',
    tags: {},
    extras: {},
  })
})
