import type { Reporter, TestModule } from 'vitest/node'

/** Ends a run with the tests that needed a second try, with the reasons, and one plain line: "Tests: 15 passed, 0 failed, 0 skipped". */
export default class ClosingLine implements Reporter {
  onTestRunEnd(modules: readonly TestModule[], unhandled: readonly unknown[]) {
    const triedAgain: string[] = []
    const count = { passed: 0, failed: 0, skipped: 0 }
    for (const module of modules) {
      const tests = [...module.children.allTests()]
      // A file that breaks before its first test has none to count.
      if (module.state() === 'failed' && !tests.some(test => test.result().state === 'failed')) count.failed++
      for (const test of tests) {
        const { state, errors = [] } = test.result()
        if (state !== 'pending') count[state]++
        const tries = (test.diagnostic()?.retryCount ?? 0) + 1
        if (state !== 'passed' || tries === 1) continue
        const reasons = errors.map(({ message, stacks }) => `  ${message.split('\n')[0]} (line ${stacks?.[0]?.line})`)
        triedAgain.push(`${module.relativeModuleId}: ${test.fullName} (${tries})`, ...reasons)
      }
    }
    count.failed += unhandled.length
    if (triedAgain.length) console.log(`\nPassed only when tried again, how often and why:\n${triedAgain.join('\n')}`)
    console.log(`\nTests: ${count.passed} passed, ${count.failed} failed, ${count.skipped} skipped`)
  }
}
