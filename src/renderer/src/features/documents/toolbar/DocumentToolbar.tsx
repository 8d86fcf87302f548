import type { ReactNode } from 'react'
import { createPortal } from 'react-dom'
import './toolbar.css'

interface DocumentToolbarProps {
  /** A place elsewhere in the window; without it the tools head the document. */
  host?: HTMLElement | null
  children: ReactNode
}

/** The tools of an open document, after what is said of it. */
export function DocumentToolbar({ host, children }: DocumentToolbarProps) {
  const toolbar = <div className="markdown-doc-toolbar">{children}</div>
  return host ? createPortal(toolbar, host) : toolbar
}
