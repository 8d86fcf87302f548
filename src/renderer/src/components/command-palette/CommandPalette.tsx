/*
 * Draws a modal with a fixed line of text. Of its props it takes `onClose`, which the modal gets
 * together with leave to close on a click beside it.
 */
import type {
  ChatProjectController,
  ChatThreadController,
} from '@renderer/hooks/chatSession/chatSessionTypes'
import type { DocumentReaderController } from '@renderer/hooks/documentReader/documentReaderTypes'
import type { PinnedApplication } from '@renderer/hooks/pinnedApplications/pinnedApplication'
import { AppModal } from '../common/AppModal'

export interface CommandPaletteProps {
  onClose(): void
  chat: ChatThreadController
  project: ChatProjectController
  documentReader: DocumentReaderController
  /** Whose recent documents and files these are. */
  filesScopeKey: string
  filesCompanyWideSearch: boolean
  pinnedApplications: readonly PinnedApplication[]
  onOpenDashboard(applicationId: string): void
  blueprintsConnected: boolean
  onOpenBlueprints(): void
  onOpenChatConversation(id: string): void
  onNavigate(path: string): void
  openSettings(section: string): void
}

/**
 * It holds no open state, so whoever renders it has to stop doing so once `onClose` is called.
 */
export const CommandPalette = ({ onClose }: CommandPaletteProps) => (
  <AppModal ariaLabel="Search" title="Search" onClose={onClose} closeOnBackdrop>
    Search is being built.
  </AppModal>
)
