/** "deferred": a meeting that has ended, but is still being read. */
export type JobKind = 'deferred' | 'import' | 'retranscribe'

interface Job {
  kind: JobKind
  ended: Promise<void>
  end(): void
}

/** The transcripts that are being written. A folder with a job is in use. */
export interface TranscriptionJobs {
  begin(id: string, kind: JobKind): void
  /** Does nothing for a job that has ended. */
  end(id: string): void
  kindOf(id: string): JobKind | undefined
  idsOf(kind: JobKind): string[]
  isAnyRunning(): boolean
  /** Resolves when nothing is written for the recording any more. */
  ended(id: string): Promise<void>
}

export function createTranscriptionJobs(): TranscriptionJobs {
  const jobs = new Map<string, Job>()
  return {
    begin(id, kind) {
      let end = () => {}
      const ended = new Promise<void>((resolve) => {
        end = resolve
      })
      jobs.set(id, { kind, ended, end })
    },
    end(id) {
      jobs.get(id)?.end()
      jobs.delete(id)
    },
    kindOf: (id) => jobs.get(id)?.kind,
    idsOf: (kind) => [...jobs].filter(([, job]) => job.kind === kind).map(([id]) => id),
    isAnyRunning: () => jobs.size > 0,
    ended: async (id) => jobs.get(id)?.ended,
  }
}
