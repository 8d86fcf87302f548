import type { Startable } from '@shared/startable'

/** What the program has started. It ends in an order of its own. */
export interface Running {
  start(service: Startable): void
  /** Does nothing for a service that was never started. */
  end(service: Startable): void
}

export function createRunning(): Running {
  const endings = new Map<Startable, () => void>()
  return {
    start(service) {
      endings.set(service, service.start())
    },
    end(service) {
      const end = endings.get(service)
      endings.delete(service)
      end?.()
    },
  }
}
