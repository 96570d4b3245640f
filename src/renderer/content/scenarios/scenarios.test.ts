/*
 * Checks which language a scenario's opening content comes in, and that its prompt is marked once
 * and stays under the length limit.
 */
import { expect, test } from 'vitest'
import { COPILOT_PROMPT_MAX_CHARS } from '../../../shared/settings/session-settings'
import { appendScenarioMarker } from './scenario-marker'
import { NEW_USER_SCENARIOS, resolveScenarioContent } from './scenarios'

test.each([
  ['zh-Hans', '帮我总结文件内容'],
  ['ZH-hant', '帮我总结文件内容'],
  ['de', 'Help me summarize the file content.'],
  ['', 'Help me summarize the file content.'],
])('people who read "%s" begin with "%s"', (language, firstUserMessage) => {
  const [summary] = NEW_USER_SCENARIOS
  expect(resolveScenarioContent(summary!, language)).toMatchObject({ firstUserMessage })
})

test('a prompt is marked once, and goes to the model whole', () => {
  const marked = appendScenarioMarker('Tell a story. \n\n', 'story')
  expect(marked).toBe('Tell a story.\n\n<!-- parlane:onboarding-scenario:story -->')
  expect(appendScenarioMarker(marked, 'story')).toBe(marked)
  // The length is taken with the marker included. The marker stands at the very end, so a prompt
  // cut at this limit would lose it first.
  for (const scenario of NEW_USER_SCENARIOS) {
    expect(resolveScenarioContent(scenario, 'en').systemPrompt.length).toBeLessThan(COPILOT_PROMPT_MAX_CHARS)
  }
})
