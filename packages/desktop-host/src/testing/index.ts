import type { PageSource } from '../host'
import { CLOSED_CHANNEL } from '../wire'
import { createTestApp } from './application'
import { createTestBridge } from './bridge'
import { createCallLog, type CallLog } from './calls'
import { createTestDesktop } from './desktop'
import { createTestOverlay, type TestOverlay } from './overlay'
import type { TestHost, TestHostOptions } from './testHost'
import { createTestWindow, type TestPage, type TestWindow } from './window'

export type * from './testHost'
export type { TestOverlay } from './overlay'
export type { TestWindow } from './window'

export function createTestHost(options: TestHostOptions = {}): TestHost {
  const log = createCallLog()
  const { bridge, page } = createTestBridge()
  const machine: TestHost['machine'] = {
    hasKeychain: true,
    hasNotifications: true,
    workArea: { x: 0, y: 0, width: 1440, height: 900 },
    clipboard: '',
    updateCheck: () => Promise.resolve(null),
    updateDownload: () => Promise.resolve(),
    opensAtLogin: false,
    isReplaced: false,
    isElsewhere: false,
    programWithKeyboard: '',
  }
  const answers: TestHost['answers'] = []
  const answer = async <Answer>(dismissed: Answer) =>
    answers.length > 0 ? ((await answers.shift()) as Answer) : dismissed

  return {
    platform: options.platform ?? 'linux',
    log,
    machine,
    answers,
    bridge,
    ...createTestApp(options, log, machine),
    windows: createTestWindows(page, log, machine),
    dialogs: {
      showMessage(dialog, parent) {
        log.record('dialogs.showMessage', dialog, parent ?? null)
        return answer(dialog.cancelButton)
      },
      saveFile(dialog, parent) {
        log.record('dialogs.saveFile', dialog, parent ?? null)
        return answer<string | null>(null)
      },
      openFile(dialog, parent) {
        log.record('dialogs.openFile', dialog, parent ?? null)
        return answer<string | null>(null)
      },
    },
    lentKeys: null,
    ...createTestDesktop(log, machine),
  }
}

/** The page of an overlay, with the few channels that are open to it. */
const limit = (page: TestPage, channels: readonly string[]): TestPage => ({
  ...page,
  async request(window, channel, args) {
    if (!channels.includes(channel)) throw new Error(CLOSED_CHANNEL)
    return page.request(window, channel, args)
  },
  note(window, channel, args) {
    if (channels.includes(channel)) page.note(window, channel, args)
  },
})

function createTestWindows(
  page: TestPage,
  log: CallLog,
  machine: TestHost['machine'],
): TestHost['windows'] {
  const windows: TestWindow[] = []
  const overlays: TestOverlay[] = []
  let pages: PageSource | null = null
  let admittedOrigins: () => readonly string[] = () => []
  return {
    get pages() {
      return pages
    },
    admittedOrigins: () => admittedOrigins(),
    servePages(source) {
      pages = source
    },
    admitOrigins(origins) {
      admittedOrigins = origins
    },
    create(options) {
      const window = createTestWindow(windows.length + 1, options, page, log)
      windows.push(window)
      return window
    },
    openAhead(options) {
      log.record('windows.openAhead', options)
    },
    programWithKeyboard: async () => machine.programWithKeyboard,
    hasKeyboard: async () => !machine.isElsewhere && windows.some(({ isFocused }) => isFocused),
    canBeDrawn: () => Promise.resolve(true),
    findRefusedPicture: () => undefined,
    all: () => windows.filter((window) => !window.isDestroyed),
    overlays,
    createOverlay(options) {
      const overlay = createTestOverlay(
        options,
        createTestWindow(-1 - overlays.length, options, limit(page, options.channels), log),
      )
      overlays.push(overlay)
      return overlay
    },
  }
}
