/**
 * What a desktop program needs of the machine it runs on, and all that it knows of it.
 * Whoever subscribes or opens something gets back what ends it.
 */
export interface DesktopHost {
  readonly platform: 'darwin' | 'win32' | 'linux'
  readonly app: HostApp
  readonly windows: HostWindows
  readonly bridge: HostBridge
  readonly dialogs: HostDialogs
  readonly notifications: HostNotifications
  readonly tray: HostTrays
  readonly keychain: HostKeychain
  readonly clipboard: HostClipboard
  /** Null where programs watch the keyboard and press keys themselves. */
  readonly lentKeys: HostLentKeys | null
  readonly power: HostPower
  readonly screen: HostScreen
  readonly links: HostLinks
  readonly connections: HostConnections
  readonly updates: HostUpdates
}

export type Unsubscribe = () => void

export interface HostApp {
  readonly isPackaged: boolean
  readonly version: string
  /** The arguments of this launch that are meant for the program. */
  readonly launchArguments: readonly string[]
  /** The system started it at login, where nobody has asked for a window. */
  readonly startsHidden: boolean
  /** The platform's directory for the data of all programs of this user. */
  readonly applicationData: string
  /** Everything that the program and its browser keep for this user lives here. */
  setDataDirectory(path: string): void
  /** Windows groups task-bar buttons and notifications by this id. */
  setModelId(id: string): void

  // Launching
  registerLinkScheme(scheme: string): void
  onOpenLink(listener: (url: string) => void): Unsubscribe
  /**
   * False when another instance runs, which gets this launch's arguments, and when the program was ended
   * meanwhile. One on another computer with the same home folder is asked to quit first; rejects when it goes on. A
   * hidden launch leaves it alone, and is told false.
   */
  lockSingleInstance(onSecondLaunch: (launchArguments: string[]) => void): Promise<boolean>
  onActivate(listener: () => void): Unsubscribe
  /** Takes the focus even from another program. */
  stealFocus(): void

  /** A newer package, or none, has taken the place of the files that this run began with. */
  isReplaced(): boolean

  // Ending
  quit(): void
  /** Every request to quit; calling `prevent` keeps the program running. */
  onQuitRequest(listener: (request: { prevent(): void }) => void): Unsubscribe
  /** Runs once a quit is certain, in order of subscription; the process ends when all have settled. */
  onShutdown(listener: () => void | Promise<void>): Unsubscribe
  /** Ends the program as a quit does, but without a request, and starts it again. */
  relaunch(): void

  // Start at login
  opensAtLogin(): Promise<boolean>
  setOpensAtLogin(open: boolean): Promise<void>

  /** macOS only: the folder from which updates can be installed. */
  readonly applicationsFolder: HostApplicationsFolder | null
}

export interface HostApplicationsFolder {
  isRunningFromIt(): boolean
  /** Returns whether the program was moved; the moved copy then starts by itself. */
  move(resolveConflict: (existing: 'present' | 'running') => Promise<boolean>): Promise<boolean>
}

// Windows

export interface HostWindows {
  /** Where the program's own pages come from; every window that loads a page of the program uses it. */
  servePages(source: PageSource): void
  /** Deployments that the program's own pages may call directly, asked for at every request. */
  admitOrigins(origins: () => readonly string[]): void
  create(options: WindowOptions): HostWindow
  /**
   * Has an empty window on its way before the program can say what belongs in it. The next one that is
   * created with the same smallest size takes it over. It opens in the size that it had last.
   */
  openAhead(
    options: Required<Pick<WindowOptions, 'width' | 'height' | 'minWidth' | 'minHeight'>>,
  ): void
  /**
   * Whether one of them gets what a person types. A page that asked for the focus believes that it has it, also when
   * the desktop left it to another program.
   */
  hasKeyboard(): Promise<boolean>
  /** The program that gets what a person types, by the name of its process. Empty where the desktop does not tell. */
  programWithKeyboard(): Promise<string>
  /** Whether a page can show this picture. Some drawings would keep its window busy for ever. */
  canBeDrawn(picture: { type: string; bytes: Uint8Array }): Promise<boolean>
  /** A picture of the web that a page asked for and didn't get for that reason. */
  findRefusedPicture(url: string): { bytes: Uint8Array } | undefined
  /** The program's windows, without the overlays. */
  all(): readonly HostWindow[]
  /** Makes a small picture of a page above all programs, hidden at first. */
  createOverlay(options: OverlayOptions): HostOverlay
}

export interface OverlayOptions extends WindowSize {
  /** Without it clicks reach what lies below. A person drags it where its page says "app-region: drag". */
  takesPointer?: boolean
  /** All that its page may ask of the program or tell it. */
  channels: readonly string[]
}

/** Stands above every program on every workspace and never takes the keyboard. */
export interface HostOverlay {
  readonly isDestroyed: boolean
  readonly isShown: boolean
  /** False where the desktop has no place for it; everything else then does nothing. */
  isSupported(): Promise<boolean>
  loadPage(path: string): Promise<void>
  /** As with windows; its page's own messages come from a window that nobody sees. */
  send(channel: string, ...payload: unknown[]): void
  bounds(): Rectangle
  setBounds(bounds: Rectangle): void
  show(): void
  hide(): void
  close(): void
  /** A person moved it. */
  onMoved(listener: (bounds: Rectangle) => void): Unsubscribe
  /** It has closed, though the program did not close it. */
  onLost(listener: () => void): Unsubscribe
}

export interface PageSource {
  /** The folder of the built pages. */
  directory: string
  /** Serves the pages instead of the folder while one works on them. */
  developmentServer?: string
  contentSecurityPolicy: string
  /** Runs before every page of the program, out of reach of the page's own scripts. */
  bridgeScript: string
  /**
   * For what others have written. A page keeps such texts in its global map `framedPages`; a frame gets one
   * at any of these addresses, followed by its key, with the content policy that belongs to the address. The key also
   * stands for a `*` there, which gives each text a process. None of them reaches this machine or its neighbours.
   */
  framedPages?: Readonly<Record<string, string>>
  /** One of those addresses. Its texts get pictures, fonts and styles of the admitted origins, too. */
  letters?: string
  /**
   * Where the browser's viewer gets the PDFs that a page holds: this address, the last part of their `blob:` address,
   * and the name by which people know and save them.
   */
  pdfs?: string
}

export interface WindowOptions {
  width: number
  height: number
  minWidth?: number
  minHeight?: number
  x?: number
  y?: number
  title?: string
  /** "hidden": the page reaches the top edge where the platform allows it. */
  titleBar?: 'standard' | 'hidden'
  /** Without it the window shows foreign content and cannot reach the program. Default: true. */
  bridge?: boolean
}

export interface WindowSize {
  width: number
  height: number
}

/** Created hidden; `show` reveals it. */
export interface HostWindow {
  readonly id: number
  readonly isDestroyed: boolean
  readonly isMinimised: boolean
  readonly isFullScreen: boolean
  readonly isFocused: boolean

  /** Loads a page of the program, by its path below the pages' root. */
  loadPage(path?: string): Promise<void>
  /**
   * Sends a message to the page. While no page is connected it waits for the next one, which may
   * not listen yet: whoever depends on it waits for the page's own word that it is ready.
   */
  send(channel: string, ...payload: unknown[]): void

  show(): void
  focus(): void
  restore(): void
  close(): void
  /** Types the text into the page's focused field; fails when there is none. */
  insertText(text: string): Promise<void>
  /** The outer size, frame included. */
  size(): WindowSize
  setSize(size: WindowSize): void
  setMinSize(size: WindowSize): void
  setTitle(title: string): void

  onFirstFrame(listener: () => void): Unsubscribe
  onLoadStarted(listener: () => void): Unsubscribe
  onLoadFailed(listener: (reason: string) => void): Unsubscribe
  /** Its page had stopped answering, and the one that the window began with takes its place. */
  onBegunAnew(listener: () => void): Unsubscribe
  onResized(listener: () => void): Unsubscribe
  onClosed(listener: () => void): Unsubscribe
  /** The page asked for another address or a new window. It never gets either. */
  onOpenRequest(listener: (url: string) => void): Unsubscribe
  onFocused(listener: () => void): Unsubscribe
  onBlurred(listener: () => void): Unsubscribe
  /** Whether a person gave this file to the page, and the page asked for its path. */
  wasGivenFile(path: string): boolean

  // Windows without a bridge, for documents that nobody vouches for
  /**
   * Lays a document out unseen, to be printed. It runs scripts of its own, but has an origin to itself and
   * reaches no file of this machine.
   */
  loadDocument(html: string): Promise<void>
  /**
   * Returns the title that the document gives itself. Fails when it has none after this time, which passes only
   * as fast as the document is drawn.
   */
  documentTitle(limitMs: number): Promise<string>
  printToPdf(): Promise<Uint8Array>
  /** Shows a PDF file, from the moment the window is shown. */
  showPdf(path: string): void
  /**
   * Takes keys, pressed with Control or Command, before the viewer and the browser see them. To be
   * called before the window is shown.
   */
  onShortcut(keys: readonly string[], listener: () => void): Unsubscribe
}

// The way from a page to the program

export interface BridgeCaller {
  /** The window whose page sent the message; null once it is gone. */
  readonly window: HostWindow | null
  readonly isTopFrame: boolean
}

export interface HostBridge {
  /** Answers requests of pages on a channel. A channel has one handler. */
  handle(
    channel: string,
    handler: (caller: BridgeCaller, ...args: unknown[]) => unknown,
  ): Unsubscribe
  /** Hears one-way messages of pages. */
  on(channel: string, listener: (caller: BridgeCaller, ...args: unknown[]) => void): Unsubscribe
}

// The desktop around it

export interface MessageDialog {
  kind: 'question' | 'warning' | 'error' | 'info'
  title?: string
  message: string
  detail?: string
  buttons: readonly string[]
  /** Index of the button that Enter presses. */
  defaultButton: number
  /** Index of the button that dismissing the dialog stands for. */
  cancelButton: number
}

export interface FileFilter {
  name: string
  extensions: readonly string[]
}

export interface HostDialogs {
  /** Returns the index of the chosen button. */
  showMessage(dialog: MessageDialog, parent?: HostWindow | null): Promise<number>
  /** Returns the chosen path, or null when cancelled. */
  saveFile(
    dialog: { title: string; proposedName: string; filters: readonly FileFilter[] },
    parent?: HostWindow | null,
  ): Promise<string | null>
  openFile(
    dialog: { title: string; button?: string; filters: readonly FileFilter[]; folder?: boolean },
    parent?: HostWindow | null,
  ): Promise<string | null>
}

export interface HostNotification {
  title: string
  body: string
  silent?: boolean
  onClick?: () => void
  /** The desktop did not show it. */
  onFailed?: () => void
}

export interface HostNotifications {
  readonly isSupported: boolean
  /** Returns a function that withdraws the notification. */
  show(notification: HostNotification): () => void
}

export interface TrayMenuItem {
  label: string
  /** Present on check boxes. */
  checked?: boolean
  onClick: (checked: boolean) => void
}

export interface TrayIcon {
  /** Two sizes of one square picture: 16 and 32 pixels wide, four bytes a pixel (red, green, blue, alpha). */
  images: { size: number; pixels: Uint8Array }[]
  /** macOS draws the picture in the menu bar's own colours. */
  isTemplate: boolean
}

export interface HostTray {
  readonly isDestroyed: boolean
  /** Many desktops have no panel for it. */
  readonly isShown: boolean
  setIcon(icon: TrayIcon): void
  setTooltip(text: string): void
  setMenu(items: readonly (TrayMenuItem | 'separator')[]): void
  onClick(listener: () => void): Unsubscribe
  destroy(): void
}

export interface HostTrays {
  create(icon: TrayIcon, tooltip: string): Promise<HostTray>
}

export interface HostKeychain {
  /** Whether a secret can be kept so that only this user on this machine reads it. */
  isAvailable(): Promise<boolean>
  encrypt(text: string): Promise<Uint8Array>
  decrypt(bytes: Uint8Array): Promise<string>
}

export interface HostClipboard {
  writeText(text: string): Promise<void>
  readText(): Promise<string>
}

/** What a desktop does for programs that it keeps from the keyboard. */
export interface HostLentKeys {
  /** Some keep the keyboard and lend nothing. */
  isSupported(): Promise<boolean>
  /**
   * Asks the person about every shortcut that is new to the desktop. Resolves with false when they refuse. The
   * shortcut takes the place of the one before.
   */
  borrow(
    shortcut: { description: string; trigger: string },
    onHeld: (isHeld: boolean) => void,
  ): Promise<boolean>
  /** The names of the keys that are lent now: people may choose others than the program asked for. */
  keys(): Promise<readonly string[] | null>
  giveBack(): void

  /** Null before the person was asked. */
  mayPaste(): Promise<boolean | null>
  /** Asks the person, and tells whether they allow it. */
  askToPaste(): Promise<boolean>
  /** Puts the text into the clipboard, too, and fails when no program takes it from there. */
  paste(text: string): Promise<void>
}

export interface HostPower {
  onSuspend(listener: () => void): Unsubscribe
  onResume(listener: () => void): Unsubscribe
  /** Keeps the machine from falling asleep by itself until the returned function is called. */
  keepAwake(reason: string): Unsubscribe
}

export interface Rectangle extends WindowSize {
  x: number
  y: number
}

export interface HostScreen {
  /** The primary screen less task bars and menu bars. */
  primaryWorkArea(): Promise<Rectangle>
  /** The same of the screen nearest to a point, or to the pointer. */
  workAreaNear(place: 'pointer' | { x: number; y: number }): Promise<Rectangle>
}

export interface HostLinks {
  /** Hands the address to the system's own program for it; rejects when the system refuses. */
  open(url: string): Promise<void>
  revealFile(path: string): Promise<void>
}

export interface HostConnections {
  /**
   * From now on `fetch` and `node:https` reach every secure server that the browser reaches: through a proxy, too, and
   * trusting whom the administrators of this machine trust. The browser asks for this path, for which nobody has to
   * sign in.
   */
  followBrowser(publicPath: string): void
}

export interface UpdateFeed {
  url: string
  channel: string
  /** Of the publisher, as PEM. Nothing is taken that isn't signed with it, and nothing at all without one. */
  publicKey: string
}

export interface HostUpdates {
  setFeed(feed: UpdateFeed): void
  allowPrerelease(allow: boolean): void
  setAutomaticDownload(automatic: boolean): void
  setInstallOnQuit(install: boolean): void
  /** Reads the feed; the answer's content is the feed's own and not yet checked. */
  check(): Promise<UpdateCheck | null>
  download(check: UpdateCheck): Promise<void>
  quitAndInstall(how: { silently: boolean; runAfterwards: boolean }): void
  on(listener: (event: UpdateEvent) => void): Unsubscribe
}

export interface UpdateCheck {
  isUpdateAvailable: boolean
  updateInfo: unknown
}

export type UpdateEvent =
  | { type: 'update-available' }
  | { type: 'update-not-available' }
  | { type: 'download-progress' }
  | { type: 'update-downloaded' }
  /** There is one that people should not have. */
  | { type: 'update-refused'; error: unknown }
  | { type: 'error'; error: unknown }
