import { appendFileSync } from 'node:fs'
import type { Reporter, TestCase } from 'vitest/node'

/** Notes the tests that passed only on a retry in the file that `ROVUZE_RETRIED_TESTS` names. */
export default class RetriedTests implements Reporter {
  onTestCaseResult(test: TestCase): void {
    const list = process.env.ROVUZE_RETRIED_TESTS
    if (!list || !test.diagnostic()?.flaky) return
    const reason = test.result().errors?.[0]?.message.split('\n')[0] ?? ''
    appendFileSync(list, `  ${test.module.relativeModuleId} > ${test.fullName}\n    ${reason}\n`)
  }
}
