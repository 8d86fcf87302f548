import { appendFileSync, mkdirSync } from 'node:fs'
import { dirname } from 'node:path'

/** Adds a line with the count of a run, for the sum of all of them. */
export default class CountReporter {
  onTestRunEnd(modules) {
    const count = { passed: 0, failed: 0, skipped: 0 }
    for (const module of modules) {
      if (module.errors().length > 0) count.failed += 1
      for (const test of module.children.allTests()) {
        const { state } = test.result()
        if (state in count) count[state] += 1
      }
    }
    const file = process.env.LOOMWELL_TEST_COUNTS
    mkdirSync(dirname(file), { recursive: true })
    appendFileSync(file, `${JSON.stringify(count)}\n`)
  }
}
