import { useEffect, useRef, useState } from 'react'
import {
  type CapabilityTest,
  type StepResult,
  testModelCapabilities,
} from '../../../models/capability-test/test-model-capabilities'

/** One test at a time. It ends with the screen, with `stop`, and when the next one begins. */
export function useCapabilityTest() {
  const [state, setState] = useState<CapabilityTest>()
  const running = useRef<AbortController>(undefined)
  useEffect(() => () => running.current?.abort(), [])

  const stop = () => {
    running.current?.abort()
    setState(undefined)
  }
  /** Gives nothing for a test that was stopped. */
  const start = async (providerId: string, modelId: string): Promise<CapabilityTest | undefined> => {
    running.current?.abort()
    running.current = new AbortController()
    const { signal } = running.current
    const result = await testModelCapabilities({ providerId, modelId, signal, onStateChange: setState })
    return signal.aborted ? undefined : result
  }
  return { state, start, stop }
}

/** What the test has shown that the model can do, beside what was known. A failure takes nothing away. */
export function addFoundCapabilities<Known extends string>(
  known: readonly Known[],
  { visionTest, toolTest }: CapabilityTest,
): (Known | 'vision' | 'tool_use')[] {
  const succeeded = (step: StepResult | undefined) => step?.status === 'success'
  return [
    ...new Set([
      ...known,
      ...(succeeded(visionTest) ? (['vision'] as const) : []),
      ...(succeeded(toolTest) ? (['tool_use'] as const) : []),
    ]),
  ]
}
