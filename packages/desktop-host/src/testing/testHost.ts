import type {
  DesktopHost,
  HostNotification,
  HostTray,
  HostWindows,
  OverlayOptions,
  PageSource,
  Rectangle,
  TrayIcon,
  TrayMenuItem,
  UpdateCheck,
  UpdateEvent,
  WindowOptions,
} from '../host'
import type { CallLog } from './calls'
import type { TestOverlay } from './overlay'
import type { TestWindow } from './window'

export interface TestHostOptions {
  platform?: DesktopHost['platform']
  isPackaged?: boolean
  launchArguments?: string[]
  startsHidden?: boolean
  applicationData?: string
  /** Another instance runs already. */
  isSecondInstance?: boolean
}

/** The answer to a message is a button's index, to a file dialog a path or null. */
export type DialogAnswer = number | string | null

export interface TestTray extends HostTray {
  icon: TrayIcon
  tooltip: string
  menu: readonly (TrayMenuItem | 'separator')[]
  click(): void
  /** Chooses the entry with this label. */
  choose(label: string): void
}

export interface TestNotification extends HostNotification {
  isWithdrawn: boolean
}

/** A machine for tests: it does nothing, remembers everything, and does what the test says. */
export interface TestHost extends DesktopHost {
  readonly log: CallLog
  readonly windows: Omit<HostWindows, 'all' | 'create' | 'createOverlay'> & {
    createOverlay(options: OverlayOptions): TestOverlay
    readonly overlays: readonly TestOverlay[]
    create(options: WindowOptions): TestWindow
    all(): readonly TestWindow[]
    readonly pages: PageSource | null
    admittedOrigins(): readonly string[]
  }
  /** Answers for the next dialogs, in order. Without one a dialog is dismissed. */
  readonly answers: (DialogAnswer | Promise<DialogAnswer>)[]
  readonly shownNotifications: TestNotification[]
  readonly trays: TestTray[]
  /** What may be changed at any time. */
  readonly machine: {
    hasKeychain: boolean
    hasNotifications: boolean
    workArea: Rectangle
    clipboard: string
    updateCheck: () => Promise<UpdateCheck | null>
    updateDownload: () => Promise<void>
    opensAtLogin: boolean
    isReplaced: boolean
    /** Another program gets what a person types, whatever the pages believe. */
    isElsewhere: boolean
    programWithKeyboard: string
  }
  /** What happens to the program from outside. */
  readonly events: {
    secondLaunch(...launchArguments: string[]): void
    openLink(url: string): void
    activate(): void
    suspend(): void
    resume(): void
    update(event: UpdateEvent): void
  }
  /** Resolves when the program has quit and every part has shut down. */
  readonly ended: Promise<void>
}
