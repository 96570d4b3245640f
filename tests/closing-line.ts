import type { Reporter, TestModule } from 'vitest/node'

/** Ends a run with one plain line, such as "Tests: 15 passed, 0 failed, 0 skipped". */
export default class ClosingLine implements Reporter {
  onTestRunEnd(modules: readonly TestModule[], unhandled: readonly unknown[]) {
    const count = { passed: 0, failed: 0, skipped: 0 }
    for (const module of modules) {
      const tests = [...module.children.allTests()]
      // A file that breaks before its first test has none to count.
      if (module.state() === 'failed' && !tests.some(test => test.result().state === 'failed')) count.failed++
      for (const test of tests) {
        const { state } = test.result()
        if (state !== 'pending') count[state]++
      }
    }
    count.failed += unhandled.length
    console.log(`\nTests: ${count.passed} passed, ${count.failed} failed, ${count.skipped} skipped`)
  }
}
