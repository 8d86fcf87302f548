import type { HostPower } from '../host'
import { createListeners } from '../listeners'
import type { Bus, BusName } from './bus'

const LOGIN_MANAGER = {
  path: '/org/freedesktop/login1',
  interface: 'org.freedesktop.login1.Manager',
}

/** Without a login manager no event ever comes. */
export function createPower(connect: (name: BusName) => Promise<Bus>): HostPower {
  const suspend = createListeners<[]>()
  const resume = createListeners<[]>()
  let isListening = false

  function listen() {
    if (isListening) return
    isListening = true
    connect('system')
      .then((bus) =>
        bus.onSignal(LOGIN_MANAGER, 'PrepareForSleep', (isGoingToSleep) =>
          (isGoingToSleep ? suspend : resume).emit(),
        ),
      )
      .catch(() => {
        // A machine without one does not tell when it sleeps.
      })
  }

  return {
    onSuspend(listener) {
      listen()
      return suspend.add(listener)
    },
    onResume(listener) {
      listen()
      return resume.add(listener)
    },
  }
}
