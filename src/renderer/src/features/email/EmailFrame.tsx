import { LETTERS } from '@shared/framedPages'
import { heightOf, isLaidOut, letterPage } from '@shared/letterPage'
import { classNames } from '@renderer/kit/controls/classNames'
import { FramedDocument } from '@renderer/kit/framedDocument/FramedDocument'
import { useFileSaving } from '@renderer/services/loomwell/assets/useFileSaving'

/** Ready-made HTML may rely on white paper; only one without colours takes those of the program. */
export const hasColours = (html: string): boolean => /color|background|<img/i.test(html)
const PLAIN_STYLE =
  '<style>:root{opacity:.72}body{margin:0;font:13px/20px system-ui,sans-serif;overflow-wrap:anywhere}p{margin:0 0 8px}p:last-child{margin:0}</style>'
const PAPER_STYLE =
  '<style>:root{background:#fff}body{margin:8px;font:13px/20px system-ui,sans-serif}</style>'

interface EmailFrameProps {
  title: string
  /** What it is called where it can't be shown. */
  what: string
  html: string
}

/** A part of an e-mail that the deployment has written: to look at, as high as its content. */
export function EmailFrame({ title, what, html }: EmailFrameProps) {
  const isPlain = !hasColours(html)
  const save = useFileSaving()
  return (
    <FramedDocument
      className={classNames('email-frame', isPlain && 'email-frame--plain')}
      title={title}
      sandbox="allow-scripts"
      site={LETTERS}
      onMessage={(data, frame) => {
        const height = heightOf(data)
        if (height) frame.style.height = `${height}px`
      }}
      isLaidOut={isLaidOut}
      instead={{
        what,
        onSave: () => save(new Blob([html], { type: 'text/html' }), `${title}.html`),
      }}
      html={letterPage((isPlain ? PLAIN_STYLE : PAPER_STYLE) + html)}
      tabIndex={-1}
    />
  )
}
