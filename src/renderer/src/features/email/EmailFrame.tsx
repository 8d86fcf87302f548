import { useEffect, useRef } from 'react'
import { LETTERS } from '@shared/framedPages'
import { heightOf, letterPage } from '@shared/letterPage'
import { classNames } from '@renderer/kit/controls/classNames'
import { FramedDocument } from '@renderer/kit/framedDocument/FramedDocument'

/** Ready-made HTML may rely on white paper; only one without colours takes those of the program. */
export const hasColours = (html: string): boolean => /color|background|<img/i.test(html)
const PLAIN_STYLE =
  '<style>:root{opacity:.72}body{margin:0;font:13px/20px system-ui,sans-serif;overflow-wrap:anywhere}p{margin:0 0 8px}p:last-child{margin:0}</style>'
const PAPER_STYLE =
  '<style>:root{background:#fff}body{margin:8px;font:13px/20px system-ui,sans-serif}</style>'

/** A part of an e-mail that the deployment has written: to look at, as high as its content. */
export function EmailFrame({ title, html }: { title: string; html: string }) {
  const isPlain = !hasColours(html)
  const frame = useRef<HTMLIFrameElement>(null)
  useEffect(() => {
    function receive({ source, data }: MessageEvent) {
      const { current } = frame
      const height = source === current?.contentWindow && heightOf(data)
      if (current && height) current.style.height = `${height}px`
    }
    window.addEventListener('message', receive)
    return () => window.removeEventListener('message', receive)
  }, [])
  return (
    <FramedDocument
      ref={frame}
      className={classNames('email-frame', isPlain && 'email-frame--plain')}
      title={title}
      sandbox="allow-scripts"
      site={LETTERS}
      html={letterPage((isPlain ? PLAIN_STYLE : PAPER_STYLE) + html)}
      tabIndex={-1}
    />
  )
}
