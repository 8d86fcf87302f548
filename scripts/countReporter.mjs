import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'

/** Leaves one plain line for the end of the run, which other programs can read. */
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
    const skipped = count.skipped > 0 ? `, ${count.skipped} skipped` : ''
    const file = process.env.LOOMWELL_TEST_COUNT
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, `${count.passed} passed, ${count.failed} failed${skipped}`)
  }
}
