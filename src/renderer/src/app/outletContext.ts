import { useOutletContext } from 'react-router'
import type { AuthSessionController, MicrosoftSignIn } from '@renderer/features/signIn'
import type { AccessProfileState } from '@renderer/features/access'
import type {
  ChatProjectController,
  ChatThreadController,
  ReasoningEffortController,
} from '@renderer/features/chat'
import type { DocumentReaderController } from '@renderer/features/documents'

/**
 * What every page gets. Values that change while somebody types or an answer arrives are not in it:
 * they are in the stores of the controllers, so that only their readers redraw.
 */
export interface AppOutletContext {
  /** Who is signed in where, and the forms before that. */
  auth: AuthSessionController & MicrosoftSignIn
  /** The window is at work for the person; an answer that arrives is no part of it. */
  appBusy: boolean
  /** The one line that says what went wrong. */
  error: string
  /** The empty text clears it. */
  setAppError(message: string): void

  accessProfile: AccessProfileState
  refreshAccessProfile(): void
  /** The deployment for whatever is kept per deployment. */
  accessDeploymentKey: string | null
  publicSpacesEnabled: boolean
  filesSearch: FilesCompanyWideSearch

  chat: ChatThreadController
  project: ChatProjectController
  reasoning: ReasoningEffortController
  documentReader: DocumentReaderController
  /** A window with a single chat opens no other. */
  onOpenChatConversation(id: string): void
  /** Starts a chat with this text in its composer, and the prompt as a chip. */
  prefillNewChat(message: string, prompt?: AttachedPrompt): void
  /** Absent where no further window can be opened. */
  openDocumentWindow?(path: string): void
  /** "account" when left out. */
  openSettings(section?: string): void
}

/** The same inside the signed-in frame, which adds what it knows itself. */
export interface FramedOutletContext extends AppOutletContext {
  notificationUnreadCount: number
  /** Tells whether the inbox still holds something unread. */
  onNotificationUnreadChange(hasUnread: boolean): void
}

/** Whether searches reach beyond the spaces that the person belongs to. */
export interface FilesCompanyWideSearch {
  filesCompanyWideSearch: boolean
  filesCompanyWideSearchAvailable: boolean
  /** Whose preference it is, on which deployment. */
  filesPreferenceScopeKey: string
  setFilesCompanyWideSearch(enabled: boolean): void
}

/** Text that a message brings along as a chip. */
export interface AttachedPrompt {
  title: string
  content: string
  icon?: 'workflow'
}

export const useAppOutletContext = () => useOutletContext<AppOutletContext>()
export const useFramedOutletContext = () => useOutletContext<FramedOutletContext>()
