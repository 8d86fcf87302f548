export type WindowRole = 'main' | 'document' | 'chat'

export interface MainWindowBootstrap {
  readonly role: 'main'
}

export interface DocumentWindowBootstrap {
  readonly role: 'document'
  /** The knowledge path as it was asked for. */
  readonly path: string
  readonly instanceId: string
}

export interface ChatWindowBootstrap {
  readonly role: 'chat'
  readonly instanceId: string
  readonly userId: string
  readonly conversationId: string
}

/** What a window's page is to show; fixed when the window is made. */
export type WindowBootstrap = MainWindowBootstrap | DocumentWindowBootstrap | ChatWindowBootstrap

export interface WindowSize {
  width: number
  height: number
}

/** What the desktop shows in the program's name while its person looks elsewhere. */
export interface ProgramNotice {
  title: string
  body: string
}
