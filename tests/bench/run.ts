import { MEASURES } from './measures'

/** Measures one group or all, and tells the process that prints the table. */
const [wanted] = process.argv.slice(2)
for (const [group, run] of Object.entries(MEASURES)) {
  if (wanted && group !== wanted) continue
  try {
    process.send?.({ measures: await run() })
  } catch (error) {
    const cause = error instanceof Error ? error.stack : error
    process.send?.({ failure: `${group} could not be measured: ${cause}` })
  }
}
process.disconnect()
