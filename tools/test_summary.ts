import type { Reporter, TestModule } from 'vitest/node'

/** Ends every run with one plain line. */
export default class Count implements Reporter {
  onTestRunEnd(modules: readonly TestModule[], errors: readonly unknown[]): void {
    const tests = modules.flatMap((module) => [...module.children.allTests()])
    const count = (state: string) => tests.filter((test) => test.result().state === state).length
    const broken =
      modules.filter((module) => module.state() === 'failed' && !module.children.size).length + errors.length
    console.log(`${count('passed')} passed, ${count('failed') + broken} failed`)
  }
}
