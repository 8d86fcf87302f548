import { counted } from '@shared/text/counted'
import { flag, having, nullable, number, text, type Checked } from '@shared/json/checks'
import { FileText, TriangleAlert } from 'lucide-react'
import { useState } from 'react'
import { FramedLetter } from '@renderer/features/markdown'
import { Button } from '@renderer/kit/controls/Button'
import './outputs.css'

export const isPdfDraft = having(
  { id: text, title: text, previewHtml: text, scopeType: text, scopeId: text },
  {
    estimatedPages: number,
    hasCurrentPdf: flag,
    warning: nullable(having({ message: text })),
    /** The file, once there is one. */
    currentPdf: nullable(having({ downloadUrl: text, filename: text })),
  },
)
/** A PDF that an agent has prepared. */
export type PdfDraft = Checked<typeof isPdfDraft>

interface GeneratedPdfCardProps {
  draft: PdfDraft
  onFinalize?: (draft: PdfDraft) => Promise<void>
  onRegenerate?: (draft: PdfDraft) => void
  onDownload?: (draft: PdfDraft) => Promise<void>
}

/** Shows a PDF before it is made. What goes wrong with it is told by the window. */
export function GeneratedPdfCard({
  draft,
  onFinalize,
  onRegenerate,
  onDownload,
}: GeneratedPdfCardProps) {
  const { title, estimatedPages = 0, hasCurrentPdf, warning, previewHtml, currentPdf } = draft
  const [running, setRunning] = useState<'finalize' | 'download' | null>(null)

  async function run(name: 'finalize' | 'download', action: (draft: PdfDraft) => Promise<void>) {
    setRunning(name)
    try {
      await action(draft)
    } finally {
      setRunning(null)
    }
  }

  return (
    <section className="message-output" aria-label={`PDF draft: ${title}`}>
      <FileText />
      <h3>PDF draft</h3>
      <b>{title}</b>
      <small>
        {`${counted(estimatedPages, 'page')} estimated`}
        {' · '}
        {hasCurrentPdf ? 'PDF ready' : 'Preview only'}
      </small>
      {warning && (
        <small className="message-output-warning">
          <TriangleAlert />
          {warning.message}
        </small>
      )}
      {/* Links want a new window, which the frame may not open. */}
      <FramedLetter
        className="pdf-preview"
        title={`${title} preview`}
        what="This preview"
        html={`<base target="_blank">${previewHtml}`}
      />
      <div className="message-output-actions">
        {onFinalize && (
          <Button loading={running === 'finalize'} onClick={() => void run('finalize', onFinalize)}>
            Generate PDF
          </Button>
        )}
        {onRegenerate && <Button onClick={() => onRegenerate(draft)}>Regenerate</Button>}
        {onDownload && currentPdf && (
          <Button loading={running === 'download'} onClick={() => void run('download', onDownload)}>
            Download PDF
          </Button>
        )}
      </div>
    </section>
  )
}
