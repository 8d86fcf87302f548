/*
 * Shows an edit read-only: first each replacement as a pair of old and new text, then the
 * resulting document if there is one. It keeps no state; the parent decides which edit is open and
 * removes the panel when onClose is called.
 */
import { X } from 'lucide-react'
import { useId } from 'react'
import { ExactText } from '@renderer/kit/controls/ExactText'
import { IconButton } from '@renderer/kit/controls/IconButton'
import './EditPanel.css'
import './exactEdit.css'
import type { Replacement } from './exactPreview'

interface EditPanelProps {
  title: string
  replacements: readonly Replacement[]
  /** The whole text after the change. */
  content?: string
  onClose(): void
}

/** The texts that an edit takes out and puts in, and the document as it will be. */
export function EditPanel({ title, replacements, content, onClose }: EditPanelProps) {
  // One id lets the heading name both the section and the focusable group of texts inside it.
  const id = useId()
  // An empty string is still a result and gets its block; only undefined leaves it out. The
  // subheading is needed only when replacements stand above it.
  return (
    <section className="edit-panel" aria-labelledby={id}>
      <header>
        <h4 id={id}>{title}</h4>
        <IconButton variant="borderless" size="xs" aria-label="Close extension" onClick={onClose}>
          <X />
        </IconButton>
      </header>
      <div className="edit-panel-texts" tabIndex={0} role="group" aria-labelledby={id}>
        {replacements.map(({ search, replace, replaceAll }, index) => (
          <div key={index} className="exact-edit">
            <span>{replaceAll ? 'Replace every match of' : 'Replace exactly once'}</span>
            <pre>
              <ExactText text={search} />
            </pre>
            <span>With</span>
            <pre>
              <ExactText text={replace} />
            </pre>
          </div>
        ))}
        {content !== undefined && (
          <>
            {replacements.length > 0 && <h5>Resulting content</h5>}
            <pre className="exact-content">
              <ExactText text={content} />
            </pre>
          </>
        )}
      </div>
    </section>
  )
}
