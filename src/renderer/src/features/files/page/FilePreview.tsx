/*
 * Turns the state of the file browser into what the preview pane shows. A file goes to
 * OpenFileView; without one, a notice fills the pane with an invitation, an error or a skeleton.
 * During loading, the previous file stays on screen for as long as the state carries it, so a
 * quick read passes without a flicker.
 */
import { File, Folder } from 'lucide-react'
import type { ReactNode } from 'react'
import { useStore } from 'zustand'
import { formatLoomwellPathForDisplay } from '@shared/knowledge/pathRoots'
import { EmptyNote } from '@renderer/kit/controls/EmptyNote'
import type { FileBrowser, FileBrowserState } from './createFileBrowser'
import './FilePreview.css'
import { OpenFileView } from './OpenFileView'

interface FilePreviewProps {
  browser: FileBrowser
  /** Whether links are followed on the right to search the whole company. */
  companyWide: boolean
}

/** The open document or file, or what there is to say in its place. */
export function FilePreview({ browser, companyWide }: FilePreviewProps) {
  const state = useStore(browser.store)
  // The empty and error states give false here, which becomes null below. OpenFileView is rendered
  // in every state, so its hooks live on from one file to the next.
  const file = state.status === 'loading' ? state.before : state.status === 'ready' && state.file
  return (
    <section className="page-sheet file-preview" aria-label="Document preview">
      <OpenFileView
        file={file || null}
        nextPath={state.status === 'loading' ? state.path : null}
        browser={browser}
        companyWide={companyWide}
      />
      {!file && <Notice {...state} />}
    </section>
  )
}

/** A heading and a paragraph. */
const LINES = ['44%', '100%', '94%', '98%', '61%']

/**
 * Takes the whole state as its props, so that each check of the status narrows the union and gives
 * access to the fields of that case.
 */
function Notice(state: FileBrowserState) {
  if (state.status === 'empty') {
    return (
      <PreviewNotice icon={<Folder />} title="Select a file">
        Open a document from the file browser.
      </PreviewNotice>
    )
  }
  if (state.status === 'error') {
    return (
      <PreviewNotice icon={<File />} title="Couldn’t open this file" role="alert">
        {state.error}
        {state.isAwaited && (
          <>
            <br />
            The file opens as soon as it can be read.
          </>
        )}
      </PreviewNotice>
    )
  }
  // Loading shows nothing until it is late: with no file open before, the pane stays blank for the
  // first 150 ms. Past this line, only late loading is left.
  if (state.status === 'ready' || !state.isLate) return null
  return (
    <div className="file-preview-skeleton" role="status">
      <span className="visually-hidden">Loading {formatLoomwellPathForDisplay(state.path)}...</span>
      {LINES.map((width, line) => (
        <i key={line} style={{ width }} />
      ))}
    </div>
  )
}

interface PreviewNoticeProps {
  icon: ReactNode
  title: string
  /**
   * Given for errors only, so that screen readers announce them at once.
   */
  role?: 'alert'
  children: ReactNode
}

const PreviewNotice = ({ icon, title, role, children }: PreviewNoticeProps) => (
  <EmptyNote icon={icon} title={<h2>{title}</h2>} role={role}>
    <p>{children}</p>
  </EmptyNote>
)
