import { spawn } from 'node:child_process'
import type { HostPower } from '../host'
import { createListeners } from '../listeners'
import type { Bus, BusName } from './bus'

const LOGIN_MANAGER = {
  path: '/org/freedesktop/login1',
  interface: 'org.freedesktop.login1.Manager',
}

/** Without a login manager no event ever comes. */
export function createPower(
  productName: string,
  connect: (name: BusName) => Promise<Bus>,
): HostPower {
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
    keepAwake(reason) {
      const wanted = ['--what=idle', `--who=${productName}`, `--why=${reason}`]
      // It reads from this process, and so ends with it.
      const guard = spawn('systemd-inhibit', [...wanted, 'cat'], {
        stdio: ['pipe', 'ignore', 'ignore'],
      })
      guard.on('error', () => {
        console.warn('[desktop-host] this machine may fall asleep meanwhile.')
      })
      guard.stdin.on('error', () => {
        // It ended before.
      })
      return () => void guard.stdin.end()
    },
  }
}
