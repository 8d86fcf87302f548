export { createSummaryBackends, type SummaryBackends } from './backends'
export { createSummaries, type Summaries } from './createSummaries'
