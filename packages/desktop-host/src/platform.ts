import type { FileFilter, HostLentKeys, HostNotifications, HostPower, HostTrays } from './host'
import type { Surfaces } from './surfaces'

/** With this argument the system starts the program at login. */
export const HIDDEN = '--hidden'

export interface LoginItem {
  isSet(): Promise<boolean>
  set(open: boolean): Promise<void>
}

export interface FileQuestion {
  method: 'OpenFile' | 'SaveFile'
  /** The window that it belongs to, as the desktop calls it, or an empty text. */
  parent: string
  title: string
  button?: string
  proposedName?: string
  folder?: boolean
  filters: readonly FileFilter[]
}

/** What each operating system does in its own way. */
export interface PlatformParts {
  notifications: HostNotifications
  tray: HostTrays
  lentKeys: HostLentKeys | null
  power: HostPower
  loginItem: LoginItem
  registerLinkScheme(scheme: string): void
  /** Asks somebody without a keychain to make one. Returns whether they did. */
  makeKeyring(): Promise<boolean>
  /** Selects a file in the desktop's file manager; rejects where none listens. */
  showInFolder(path: string): Promise<void>
  /** Rejects where the desktop has no place above all windows. */
  connectSurfaces(): Promise<Surfaces>
  /** Asks with the desktop's own dialog; rejects where it has none. */
  askForFile(question: FileQuestion): Promise<string | null>
}

export interface PlatformOptions {
  /** Short and in lower case. */
  name: string
  productName: string
  /** A picture file, or the name of a picture that is installed for the desktop. */
  icon?: string
  /** What starts this program again. */
  startCommand: readonly string[]
}
