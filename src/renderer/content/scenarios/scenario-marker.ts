// Tells a scenario's system prompt from one that people have written. Light, as every reply looks for it.

const START = '<!-- parlane:onboarding-scenario:'

export function buildScenarioMarker(scenarioId: string): string {
  return `${START}${scenarioId} -->`
}

export function appendScenarioMarker(prompt: string, scenarioId: string): string {
  const marker = buildScenarioMarker(scenarioId)
  return prompt.includes(marker) ? prompt : `${prompt.trimEnd()}\n\n${marker}`
}

export function hasScenarioMarker(prompt: string): boolean {
  return prompt.includes(START)
}
