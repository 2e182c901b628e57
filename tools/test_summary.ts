import type { Reporter, TestModule } from 'vitest/node'

/** Prints the number of passed and failed tests as the last line of every test run. */
export default class TestSummary implements Reporter {
  onTestRunEnd(modules: readonly TestModule[], errors: readonly unknown[]): void {
    const tests = modules.flatMap((module) => [...module.children.allTests()])
    const count = (state: string) => tests.filter((test) => test.result().state === state).length
    /** Files that failed before their tests could start, and errors outside of tests. */
    const otherFailures =
      modules.filter((module) => module.state() === 'failed' && !module.children.size).length + errors.length
    console.log(`${count('passed')} passed, ${count('failed') + otherFailures} failed`)
  }
}
