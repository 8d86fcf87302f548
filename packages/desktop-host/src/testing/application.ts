import type { UpdateEvent } from '../host'
import { createListeners } from '../listeners'
import type { CallLog } from './calls'
import type { TestHost, TestHostOptions } from './testHost'

export function createTestApp(
  options: TestHostOptions,
  log: CallLog,
  machine: TestHost['machine'],
): Pick<TestHost, 'app' | 'power' | 'updates' | 'events' | 'ended'> {
  const secondLaunch = createListeners<[launchArguments: string[]]>()
  const openLink = createListeners<[url: string]>()
  const activate = createListeners<[]>()
  const quitRequest = createListeners<[request: { prevent(): void }]>()
  const suspend = createListeners<[]>()
  const resume = createListeners<[]>()
  const update = createListeners<[event: UpdateEvent]>()
  const shutdown: (() => void | Promise<void>)[] = []
  let end = () => {}
  const ended = new Promise<void>((resolve) => {
    end = resolve
  })

  const shutDown = () =>
    void shutdown
      .splice(0)
      .reduce((before, run) => before.then(run), Promise.resolve())
      .then(end)

  return {
    ended,
    events: {
      secondLaunch: (...launchArguments) => secondLaunch.emit(launchArguments),
      openLink: openLink.emit,
      activate: activate.emit,
      suspend: suspend.emit,
      resume: resume.emit,
      update: update.emit,
    },
    app: {
      isPackaged: options.isPackaged ?? false,
      version: '1.2.3',
      launchArguments: options.launchArguments ?? [],
      startsHidden: options.startsHidden ?? false,
      applicationData: options.applicationData ?? '/data',
      applicationsFolder: null,
      setDataDirectory: (path) => log.record('app.setDataDirectory', path),
      setModelId: (id) => log.record('app.setModelId', id),
      registerLinkScheme: (scheme) => log.record('app.registerLinkScheme', scheme),
      onOpenLink: openLink.add,
      lockSingleInstance(onSecondLaunch) {
        secondLaunch.add(onSecondLaunch)
        return Promise.resolve(!options.isSecondInstance)
      },
      onActivate: activate.add,
      stealFocus: () => log.record('app.stealFocus'),
      isReplaced: () => machine.isReplaced,
      quit() {
        log.record('app.quit')
        let isPrevented = false
        quitRequest.emit({
          prevent() {
            isPrevented = true
          },
        })
        if (!isPrevented) shutDown()
      },
      onQuitRequest: quitRequest.add,
      onShutdown(run) {
        shutdown.push(run)
        return () => void shutdown.splice(shutdown.indexOf(run), 1)
      },
      relaunch() {
        log.record('app.relaunch')
        shutDown()
      },
      opensAtLogin: () => Promise.resolve(machine.opensAtLogin),
      setOpensAtLogin(open) {
        machine.opensAtLogin = open
        return Promise.resolve()
      },
    },
    power: {
      onSuspend: suspend.add,
      onResume: resume.add,
      keepAwake(reason) {
        log.record('power.keepAwake', reason)
        return () => log.record('power.letSleep', reason)
      },
    },
    updates: {
      setFeed: (feed) => log.record('updates.setFeed', feed),
      allowPrerelease: (allow) => log.record('updates.allowPrerelease', allow),
      setAutomaticDownload: (on) => log.record('updates.setAutomaticDownload', on),
      setInstallOnQuit: (on) => log.record('updates.setInstallOnQuit', on),
      check() {
        log.record('updates.check')
        return machine.updateCheck()
      },
      download(check) {
        log.record('updates.download', check)
        return machine.updateDownload()
      },
      quitAndInstall: (how) => log.record('updates.quitAndInstall', how),
      on: update.add,
    },
  }
}
