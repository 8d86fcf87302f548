import { useEffect, useRef } from 'react'
import { classNames } from '@renderer/kit/controls/classNames'
import { FramedDocument } from '@renderer/kit/framedDocument/FramedDocument'

/** Ready-made HTML may rely on white paper; only one without colours takes those of the program. */
export const hasColours = (html: string): boolean => /color|background|<img/i.test(html)
const PLAIN_STYLE =
  '<style>:root{opacity:.72}body{margin:0;font:13px/20px system-ui,sans-serif;overflow-wrap:anywhere}p{margin:0 0 8px}p:last-child{margin:0}</style>'
const PAPER_STYLE =
  '<style>:root{background:#fff}body{margin:8px;font:13px/20px system-ui,sans-serif}</style>'

function fitHeight(frame: HTMLIFrameElement) {
  const page = frame.contentDocument?.documentElement
  if (!page) return
  // Its content is never lower than the frame.
  frame.style.height = '0'
  frame.style.height = `${page.scrollHeight}px`
}

/** A part of an e-mail that the deployment has written: to look at, as high as its content. */
export function EmailFrame({ title, html }: { title: string; html: string }) {
  const isPlain = !hasColours(html)
  const frame = useRef<HTMLIFrameElement>(null)
  useEffect(() => {
    const { current } = frame
    if (!current) return
    let width = current.clientWidth
    // A narrower panel breaks more lines.
    const observer = new ResizeObserver(() => {
      if (width === current.clientWidth) return
      width = current.clientWidth
      fitHeight(current)
    })
    observer.observe(current)
    return () => observer.disconnect()
  }, [])
  return (
    <FramedDocument
      ref={frame}
      className={classNames('email-frame', isPlain && 'email-frame--plain')}
      title={title}
      sandbox="allow-same-origin"
      html={(isPlain ? PLAIN_STYLE : PAPER_STYLE) + html}
      tabIndex={-1}
      onShown={fitHeight}
    />
  )
}
