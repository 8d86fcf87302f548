import type { JsonRecord } from '@shared/json/records'

/** Runs a named command with the session's own token and answers what the deployment said. */
export type CallCommand = (
  command: string,
  args: JsonRecord,
  signal?: AbortSignal,
) => Promise<unknown>
