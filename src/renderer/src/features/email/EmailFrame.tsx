import { heightOf } from '@shared/letterPage'
import { FramedLetter } from '@renderer/features/markdown'
import { classNames } from '@renderer/kit/controls/classNames'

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
  return (
    <FramedLetter
      className={classNames('email-frame', isPlain && 'email-frame--plain')}
      title={title}
      what={what}
      onMessage={(data, frame) => {
        const height = heightOf(data)
        if (height) frame.style.height = `${height}px`
      }}
      html={(isPlain ? PLAIN_STYLE : PAPER_STYLE) + html}
      tabIndex={-1}
    />
  )
}
