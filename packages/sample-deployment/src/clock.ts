/** Time as the deployment sees it. Tests hand in one that stands still until they move it. */
export interface DeploymentClock {
  now(): number
  /** Runs once after `ms`. Returns a function that cancels this. */
  after(ms: number, run: () => void): () => void
}

export const systemClock: DeploymentClock = {
  now: () => Date.now(),
  after(ms, run) {
    const timer = setTimeout(run, ms)
    return () => clearTimeout(timer)
  },
}

export const isoTime = (milliseconds: number): string => new Date(milliseconds).toISOString()

export const SECOND = 1000
export const MINUTE = 60 * SECOND
export const HOUR = 60 * MINUTE
export const DAY = 24 * HOUR
