/*
 * Announces panels and overlays with the shared ComingPage, as the neighbouring index does for
 * whole pages. Unlike those pages, they take props: the reader and the pinned application draw
 * their heading from them, and those that can be closed pass onClose down to the control that
 * calls it.
 */
import {
  BookOpen,
  BookOpenText,
  FileText,
  LayoutDashboard,
  Settings as SettingsIcon,
  ShieldCheck,
} from 'lucide-react'
import { AppModal } from '@renderer/kit/controls/AppModal'
import {
  type DocumentReaderState,
  type PinnedApplication,
  documentName,
} from '@renderer/features/documents'
import type { PendingIntegrationClaim } from '../hooks/useProgramRequests'
import type { AppOutletContext } from '../outletContext'
import { ComingPage } from '@renderer/kit/pages/ComingPage'

/**
 * Takes the reader state itself as its props, so a caller spreads the state and doesn't wrap it in
 * a prop.
 */
export const DocumentReader = (reader: DocumentReaderState) => (
  <div className="coming-reader">
    <header>
      <FileText />
      <h2>{documentName(reader)}</h2>
    </header>
    <ComingPage
      icon={BookOpenText}
      title="Documents"
      promise="To read, edit and compare, beside the chat that works on them."
    />
  </div>
)

interface SidebarApplicationViewProps {
  application: PinnedApplication
  onClose(): void
}

/**
 * The title comes from the pinned application, so two of them show different headings over the
 * same promise.
 */
export const SidebarApplicationView = ({ application, onClose }: SidebarApplicationViewProps) => (
  <ComingPage
    icon={LayoutDashboard}
    title={application.title}
    promise="A document that you keep at hand, as a page of its own."
    onClose={onClose}
  />
)

interface OverlayProps {
  outletContext: AppOutletContext
  onClose(): void
}

interface SettingsProps extends OverlayProps {
  /** An account connect that the person finished in the browser, for the page to complete. */
  pendingIntegrationClaim: PendingIntegrationClaim | null
}

export const Settings = ({ onClose }: SettingsProps) => (
  <ComingPage
    icon={SettingsIcon}
    title="Settings"
    promise="Your profile, how Loomwell looks and writes, and the accounts that you connect."
    onClose={onClose}
  />
)

export const AdminSettings = ({ onClose }: OverlayProps) => (
  <ComingPage
    icon={ShieldCheck}
    title="Administration"
    promise="Who may do what in this workspace, and which services it uses."
    onClose={onClose}
  />
)

/**
 * Needs no outletContext, so it can be opened where there is none. The modal's own ways to close,
 * the backdrop included, call the same onClose.
 */
export const BlueprintLibraryModal = ({ onClose }: Pick<OverlayProps, 'onClose'>) => (
  <AppModal ariaLabel="Blueprints" onClose={onClose} closeOnBackdrop>
    <ComingPage
      icon={BookOpen}
      title="Blueprints"
      promise="Ready-made skills to look through and to install into a space."
    />
  </AppModal>
)
